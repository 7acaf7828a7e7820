/**
 * Japanese messages for alert edits; `unconfirmed` claims neither success nor failure.
 */
export default {
  loginToManage: 'アラートの変更にはログインが必要です',
  changed: 'このアラートはその間に変更されました。もう一度確認してください。',
  unconfirmed: 'アラートが変更されたか確認できません。一覧をもう一度確認してください。',
}
