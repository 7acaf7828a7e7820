/**
 * Traditional Chinese run states per block; 檔 counts stocks, and the filtering question says it
 * judges them one by one.
 */
export default {
  pending: '等待中',
  running: {
    scope: '正在讀取股票…',
    filter: '篩選中…',
    sort: '排序中…',
    prompt: '撰寫中…',
    promptFilter: '逐檔判斷中…',
  },
  count: '{count} 檔',
  funnel: '{a} → {b}',
  picked: '留下 {n} 檔',
  written: '已寫好',
  done: '已完成',
  skipped: '已略過',
  failed: '沒跑成',
}
