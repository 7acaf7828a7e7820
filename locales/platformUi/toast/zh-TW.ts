export default {
  flowFailed: '操作失敗',
  loginRequired: '請先登入',
  copied: '已複製',
  copiedWithLabel: '已複製{label}',
  copyFailed: '複製失敗',
  copyFailedWithReason: '複製失敗：{reason}',
  watchlistDuplicate: '{name} 已在自選中',
}
