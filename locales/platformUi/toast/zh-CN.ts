/**
 * Words short Simplified Chinese notices. Forking is 复刻, which keeps it apart from 复制 for copying
 * text.
 */
export default {
  flowFailed: '操作失败',
  copied: '已复制',
  copiedWithLabel: '已复制{label}',
  copyFailed: '复制失败',
  copyFailedWithReason: '复制失败：{reason}',
  watchlistDuplicate: '{name} 已在自选中',
  forkSuccessTitle: '已复刻脚本',
  forkSuccessDesc: '副本已保存到「我的脚本」。',
  forkEmpty: '该脚本没有可复刻的代码',
  forkFailed: '复刻失败',
}
