/**
 * Japanese messages for an unsettled question; one failure says the input was restored.
 */
export default {
  lockedHere: '前の質問の結果がまだ出ていません。結果が分かり次第、質問できます。',
  failedOnServer: '回答を完了できませんでした。質問は入力欄に戻しました。',
  failedOnServerAsk: '回答を完了できませんでした。もう一度質問してください。',
}
