/**
 * Simplified Chinese introductory notice; new alerts still wait for confirmation under
 * confirmDirect.
 */
export default {
  aria: '开始之前',
  confirm: '未经你确认，不会改动你的工作区。',
  confirmDirect: '你要求的操作会直接完成，随时可以撤销；新建预警和无法撤销的操作先由你确认。',
  dismiss: '知道了',
}
