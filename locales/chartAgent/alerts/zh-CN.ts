/**
 * Simplified Chinese texts for one instrument's alerts; the confirming labels put 确认 before the
 * action.
 */
export default {
  listAria: '该品种的预警',
  ruleCount: '{symbol} 的预警：{count} 条',
  empty: '还没有预警。',
  pause: '暂停',
  resume: '恢复',
  confirmPause: '确认暂停',
  confirmResume: '确认恢复',
  manageElsewhere: '请在预警面板中修改',
}
