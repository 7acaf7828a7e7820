/**
 * Traditional Chinese texts for watchlist groups; deletion has a first label and a confirming one.
 */
export default {
  sheetTitle: '{name} 的群組',
  emptyDesc: '還沒有群組，請在下方新增。',
  renameAria: '重新命名 {name}',
  delete: '刪除',
  deleteAria: '刪除 {name}',
  deleteConfirm: '確認刪除',
  namePlaceholder: '新群組',
  create: '新增',
}
