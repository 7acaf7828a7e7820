/**
 * Traditional Chinese messages for a review that fails to open or load.
 */
export default {
  noTimeframeData: '該週期沒有資料',
  loadFailed: '複盤載入失敗，請重試。',
  singleChartOnly: '請先切換到單圖版面',
  openFailed: '無法開啟該複盤',
}
