/**
 * Traditional Chinese shortcut headings, under the same eight keys as the other languages.
 */
export default {
  navigation: '導覽',
  chart: '圖表',
  drawing: '繪圖',
  analysis: '分析',
  replay: '回放',
  watchlist: '自選股',
  panels: '面板',
  editor: '編輯器',
}
