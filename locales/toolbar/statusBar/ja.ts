/**
 * Holds the Japanese status bar texts; keep the brace names.
 */
export default {
  dataSource: 'データソース',
  priceAnnouncement: '{label}：{price}、{change}',
  resetZoom: 'チャートの表示をリセット',
  zoomAria: 'ズーム{percent}%。表示をリセットします。',
  signInForLive: 'ログインしてシミュレーション相場を表示',
}
