/**
 * Simplified Chinese shortcut texts; {reservation} completes the sentence, so it should be a
 * phrase.
 */
export default {
  unbound: '未设置',
  issueReserved: '该按键已保留用于{reservation}',
  issueConflict: '已被「{label}」占用',
  searchPlaceholder: '搜索操作或按键',
  searchAria: '搜索快捷键',
  empty: '没有匹配的快捷键',
}
