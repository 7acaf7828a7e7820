/**
 * Simplified Chinese shortcut headings; 回放 means replaying past bars, not playing media.
 */
export default {
  navigation: '导航',
  chart: '图表',
  drawing: '绘图',
  analysis: '分析',
  replay: '回放',
  watchlist: '自选股',
  panels: '面板',
  editor: '编辑器',
}
