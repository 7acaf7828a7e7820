export default {
  recoveryView: '回答を確認',
  recoveryStop: '待つのをやめる',
  recoveryStopTitle: '質問は入力欄に戻ります。',
  dismiss: '閉じる',
}
