/**
 * Simplified Chinese vote summary wording; 全部 fits 5/5, 多数 fits 4/5, and mixed shows both sides
 * without a total.
 */
export default {
  title: '多周期',
  refresh: '刷新',
  scanning: '扫描中…',
  noData: '暂无结果',
  bullishStrong: '全部看多 · {bullish}/{total}',
  bullish: '多数看多 · {bullish}/{total}',
  bearishStrong: '全部看空 · {bearish}/{total}',
  bearish: '多数看空 · {bearish}/{total}',
  mixed: '分歧 · {bullish} 多 {bearish} 空',
  aria: '多周期共振：{summary}',
  defaultsHint: '这些信号灯使用默认的指标和阈值。',
}
