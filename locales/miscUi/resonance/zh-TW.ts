/**
 * Traditional Chinese vote summary wording; defaultsHint tells readers the lights use default
 * indicators and threshold, not their own.
 */
export default {
  title: '多週期',
  refresh: '重新整理',
  scanning: '掃描中…',
  noData: '暫無結果',
  bullishStrong: '全部看多 · {bullish}/{total}',
  bullish: '多數看多 · {bullish}/{total}',
  bearishStrong: '全部看空 · {bearish}/{total}',
  bearish: '多數看空 · {bearish}/{total}',
  mixed: '分歧 · {bullish} 多 {bearish} 空',
  aria: '多週期共振：{summary}',
  defaultsHint: '這些訊號燈使用預設的指標和門檻。',
}
