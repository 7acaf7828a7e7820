/**
 * Simplified Chinese texts for the drawing-tool catalog; full-width brackets hold {count} in two
 * headings.
 */
export default {
  sheetTitle: '全部绘图工具',
  sheetAria: '绘图工具目录',
  searchPlaceholder: '按名称搜索',
  searchAria: '搜索绘图工具',
  favorites: '收藏',
  recent: '最近使用',
  basicTools: '基础（{count}）',
  professionalTools: '专业',
  searchResult: '搜索结果（{count}）',
  notFoundTitle: '没有找到工具',
  notFoundDesc: '换个词试试。',
}
