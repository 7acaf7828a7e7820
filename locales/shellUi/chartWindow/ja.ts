/**
 * Japanese texts for the separate chart window. Its slot uses a slash instead of a word, so index
 * 2 and limit 4 give "2 / 4".
 */
export default {
  barAria: 'チャートウィンドウ',
  slot: '{index} / {limit}',
  showWatchlist: 'ウォッチリストを表示',
  hideWatchlist: 'ウォッチリストを隠す',
  watchlistAria: 'ウォッチリスト',
  pin: '常に手前に表示',
  unpin: '手前の固定を解除',
  pinUnavailable: 'このシステムではウィンドウを常に手前に表示できません',
  dock: '戻す',
  dockTooltip: 'メインウィンドウに戻す',
  signInElsewhere: 'メインウィンドウからログインしてください',
  openedHint: 'チャートを別ウィンドウで開きました',
  openedHintDetail:
    'このウィンドウで描いたものは、閉じるとメインウィンドウに反映されます。開いているウィンドウは次回起動時に復元されます。',
}
