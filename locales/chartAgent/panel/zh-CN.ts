export default {
  recoveryView: '查看结果',
  recoveryStop: '不再等待',
  recoveryStopTitle: '问题会回到输入框。',
  dismiss: '关闭',
}
