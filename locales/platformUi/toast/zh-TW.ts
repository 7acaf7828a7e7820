/**
 * Words short Traditional Chinese notices. 複製 serves both copying and forking, so both failures
 * read the same.
 */
export default {
  flowFailed: '操作失敗',
  copied: '已複製',
  copiedWithLabel: '已複製{label}',
  copyFailed: '複製失敗',
  copyFailedWithReason: '複製失敗：{reason}',
  watchlistDuplicate: '{name} 已在自選中',
  forkSuccessTitle: '已複製腳本',
  forkSuccessDesc: '副本已儲存到「我的腳本」。',
  forkEmpty: '此腳本沒有可複製的程式碼',
  forkFailed: '複製失敗',
}
