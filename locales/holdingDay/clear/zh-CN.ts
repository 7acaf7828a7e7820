/**
 * Simplified Chinese texts for clearing the ledger; `recordedDays` opens with "and", so it joins
 * the list at `{recorded}`.
 */
export default {
  open: '清空账本',
  title: '清空整个账本？',
  message:
    '将删除 {holdings} 只持仓（其中 {closed} 只已清仓）、{trades} 笔交易、{capital} 笔资金记录{recorded}。所有设备都会删除，且无法恢复。',
  recordedDays: '和 {days} 天的持仓记录',
  confirm: '清空账本',
  done: '账本已清空',
  failed: '账本未能清空，数据没有变动。请稍后重试。',
}
