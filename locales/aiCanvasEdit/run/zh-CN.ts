/**
 * Simplified Chinese run states per block; 只 counts stocks, and the filtering question says it
 * judges them one by one.
 */
export default {
  pending: '等待中',
  running: {
    scope: '正在读取股票…',
    filter: '筛选中…',
    sort: '排序中…',
    prompt: '撰写中…',
    promptFilter: '逐只判断中…',
  },
  count: '{count} 只',
  funnel: '{a} → {b}',
  picked: '留下 {n} 只',
  written: '已写好',
  done: '已完成',
  skipped: '已跳过',
  failed: '没跑成',
}
