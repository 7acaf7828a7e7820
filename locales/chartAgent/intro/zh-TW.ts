export default {
  aria: '開始之前',
  confirm: '未經你確認，不會更動你的工作區。',
  confirmDirect: '圖表上的更動會直接顯示，隨時可以復原；其他更動先由你確認。',
  dismiss: '知道了',
}
