/**
 * Japanese window text for the canvas app; tab titles come with and without {name}.
 */
export default {
  tabList: 'すべてのキャンバス',
  tabCanvas: 'キャンバス',
  tabCanvasNamed: 'キャンバス · {name}',
  tabResult: '実行結果',
  tabResultNamed: '実行結果 · {name}',
  navAria: '振り返りキャンバス',
  maximize: 'ウィンドウ全体に表示',
  restore: '元の大きさに戻す',
  loadFailed: '読み込めませんでした',
  retry: '再試行',
}
