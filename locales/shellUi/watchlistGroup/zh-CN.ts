/**
 * Simplified Chinese texts for watchlist groups, with a space setting {name} off from the
 * characters.
 */
export default {
  sheetTitle: '{name} 的分组',
  emptyDesc: '还没有分组，在下方新建。',
  renameAria: '重命名 {name}',
  delete: '删除',
  deleteAria: '删除 {name}',
  deleteConfirm: '确认删除',
  namePlaceholder: '新分组',
  create: '新建',
}
