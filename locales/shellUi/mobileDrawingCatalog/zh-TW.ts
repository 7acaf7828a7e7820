/**
 * Traditional Chinese texts for the drawing-tool catalog; an empty search has a title and a
 * suggestion.
 */
export default {
  sheetTitle: '全部繪圖工具',
  sheetAria: '繪圖工具目錄',
  searchPlaceholder: '按名稱搜尋',
  searchAria: '搜尋繪圖工具',
  favorites: '收藏',
  recent: '最近使用',
  basicTools: '基礎（{count}）',
  professionalTools: '專業',
  searchResult: '搜尋結果（{count}）',
  notFoundTitle: '找不到工具',
  notFoundDesc: '換個詞試試。',
}
