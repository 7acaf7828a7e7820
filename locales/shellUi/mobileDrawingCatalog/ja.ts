/**
 * Japanese texts for the drawing-tool catalog. Full-width brackets surround {count}, so no space
 * is needed before them.
 */
export default {
  sheetTitle: 'すべての描画ツール',
  sheetAria: '描画ツールの一覧',
  searchPlaceholder: '名前で検索',
  searchAria: '描画ツールを検索',
  favorites: 'お気に入り',
  recent: '最近使ったもの',
  basicTools: '基本（{count}）',
  professionalTools: 'プロ向け',
  searchResult: '検索結果（{count}）',
  notFoundTitle: '該当するツールがありません',
  notFoundDesc: '別の言葉でお試しください。',
}
