export default {
  dataSource: 'データソース',
  priceAnnouncement: '{label}：{price}、{change}',
  resetZoom: 'チャートの表示をリセット',
  zoomAria: 'ズーム{percent}%。表示をリセットします。',
  signInForLive: 'ログインして模擬相場を表示',
}
