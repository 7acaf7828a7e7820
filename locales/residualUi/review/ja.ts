export default {
  initialCapital: '初期資金',
  carriedFromYesterday: '前回の振り返りから引き継ぎ',
  capitalIncrease: '入金',
  capitalDecrease: '出金',
  bookScreenshot: '証券会社の画面（{date}）',
  bookManual: '手入力（{date}）',
}
