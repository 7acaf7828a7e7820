/**
 * Simplified Chinese mobile navigation texts, using 横屏 and 竖屏 for the two orientations.
 */
export default {
  tabbarAria: '主导航',
  turnPage: '横屏看图',
  standUp: '回到竖屏',
}
