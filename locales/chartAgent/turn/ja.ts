/**
 * Japanese texts for one question and answer; ranges use a wave dash.
 */
export default {
  selectionRange: '{from}〜{to}',
  copyAnswer: '回答をコピー',
  copyQuestion: '質問をコピー',
  unavailable: 'この回答を表示できませんでした。',
  selectionRangeDates: '{from}〜{to}',
  manageAlerts: 'アラートを表示',
}
