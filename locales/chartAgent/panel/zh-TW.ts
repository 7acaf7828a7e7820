export default {
  recoveryView: '檢視結果',
  recoveryStop: '不再等待',
  recoveryStopTitle: '問題會回到輸入框。',
  dismiss: '關閉',
}
