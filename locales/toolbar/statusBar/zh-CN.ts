/**
 * Holds the Simplified Chinese status bar texts; keep brace names.
 */
export default {
  dataSource: '数据源',
  priceAnnouncement: '{label}：{price}，{change}',
  resetZoom: '重置图表视图',
  zoomAria: '缩放 {percent}%。重置视图。',
  signInForLive: '登录查看模拟行情',
}
