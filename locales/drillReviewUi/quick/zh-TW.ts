/**
 * Traditional Chinese texts for the quick look; `legend` explains the chart's B and S.
 */
export default {
  notFound: '該題目已不存在',
  stillActive: '請先結束該題目',
  loading: '正在載入題目…',
  loadFailed: '題目載入失敗',
  summary: '{count} 筆交易，{wins} 勝 {losses} 負',
  openPlay: '在圖表上複盤',
  chartAria: '題目 K 棒和交易',
  legend: 'B 為買進，S 為賣出，底色為持股期間。滾輪或雙指可縮放。',
}
