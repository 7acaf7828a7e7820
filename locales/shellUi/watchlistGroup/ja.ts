/**
 * Japanese texts for watchlist groups; {name} comes first because the particles follow it.
 */
export default {
  sheetTitle: '{name}のグループ',
  emptyDesc: 'グループはまだありません。下で作成できます。',
  renameAria: '{name}の名前を変更',
  delete: '削除',
  deleteAria: '{name}を削除',
  deleteConfirm: '削除を確定',
  namePlaceholder: '新しいグループ',
  create: '作成',
}
