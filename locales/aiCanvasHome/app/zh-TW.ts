/**
 * Traditional Chinese window text for the canvas app; tab titles work without a name too.
 */
export default {
  tabList: '全部畫布',
  tabCanvas: '畫布',
  tabCanvasNamed: '畫布 · {name}',
  tabResult: '執行結果',
  tabResultNamed: '執行結果 · {name}',
  navAria: '覆盤畫布',
  maximize: '鋪滿視窗',
  restore: '還原成浮動視窗',
  loadFailed: '沒讀到',
  retry: '再試一次',
}
