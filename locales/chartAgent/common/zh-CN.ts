/**
 * Simplified Chinese texts shared across the `chartAgent` group; `undo` (撤销) and `cancel` (取消)
 * differ in meaning.
 */
export default {
  beijingTime: '北京时间',
  localTime: '本地时间',
  undo: '撤销',
  copied: '已复制',
  copyFailedHint: '复制失败。请选中文字后手动复制。',
  listSeparator: '、',
  missing: '—',
  notProvided: '未提供',
  loadingConversations: '正在加载对话…',
  loadMore: '显示更多',
  save: '保存',
  cancel: '取消',
}
