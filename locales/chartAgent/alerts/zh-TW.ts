/**
 * Traditional Chinese texts for one instrument's alerts; the confirming labels put 確認 before the
 * action.
 */
export default {
  listAria: '該商品的警示',
  ruleCount: '{symbol} 的警示：{count} 則',
  empty: '還沒有警示。',
  pause: '暫停',
  resume: '恢復',
  confirmPause: '確認暫停',
  confirmResume: '確認恢復',
  manageElsewhere: '請在警示面板中修改',
}
