/**
 * Simplified Chinese window text for the canvas app; tab titles work without a name too.
 */
export default {
  tabList: '全部画布',
  tabCanvas: '画布',
  tabCanvasNamed: '画布 · {name}',
  tabResult: '运行结果',
  tabResultNamed: '运行结果 · {name}',
  navAria: '复盘画布',
  maximize: '铺满窗口',
  restore: '还原成浮窗',
  loadFailed: '没读到',
  retry: '再试一次',
}
