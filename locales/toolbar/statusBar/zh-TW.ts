/**
 * Holds the Traditional Chinese status bar texts; keep brace names.
 */
export default {
  dataSource: '資料來源',
  priceAnnouncement: '{label}：{price}，{change}',
  resetZoom: '重設圖表檢視',
  zoomAria: '縮放 {percent}%。重設檢視。',
  signInForLive: '登入查看模擬行情',
}
