export default {
  flowFailed: '操作失败',
  loginRequired: '请先登录',
  copied: '已复制',
  copiedWithLabel: '已复制{label}',
  copyFailed: '复制失败',
  copyFailedWithReason: '复制失败：{reason}',
  watchlistDuplicate: '{name} 已在自选中',
}
