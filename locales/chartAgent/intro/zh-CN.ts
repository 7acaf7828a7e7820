export default {
  aria: '开始之前',
  confirm: '未经你确认，不会改动你的工作区。',
  confirmDirect: '图表上的改动会直接显示，随时可以撤销；其他改动先由你确认。',
  dismiss: '知道了',
}
