/**
 * Japanese shortcut headings; the keys match the English ones, only the values differ.
 */
export default {
  navigation: 'ナビゲーション',
  chart: 'チャート',
  drawing: '描画',
  analysis: '分析',
  replay: 'リプレイ',
  watchlist: 'ウォッチリスト',
  panels: 'パネル',
  editor: 'エディター',
}
