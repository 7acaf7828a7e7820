/**
 * Japanese texts for one instrument's alerts; the confirming labels add する to the action.
 */
export default {
  listAria: 'この銘柄のアラート',
  ruleCount: '{symbol}のアラート：{count}件',
  empty: 'まだありません。',
  pause: '一時停止',
  resume: '再開',
  confirmPause: '一時停止する',
  confirmResume: '再開する',
  manageElsewhere: 'アラートパネルで変更してください',
}
