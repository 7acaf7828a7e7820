/**
 * Traditional Chinese introductory notice, with one text per confirmation rule.
 */
export default {
  aria: '開始之前',
  confirm: '未經你確認，不會更動你的工作區。',
  confirmDirect: '你要求的操作會直接完成，隨時可以復原；新增警示和無法復原的操作先由你確認。',
  dismiss: '知道了',
}
