export default {
  selectionRange: '{from}〜{to}',
  copyAnswer: '回答をコピー',
  unavailable: 'この回答を表示できませんでした。',
  followUps: '続けて質問',
  selectionRangeDates: '{from}〜{to}',
  manageAlerts: 'アラートを表示',
}
