/**
 * Simplified Chinese labels for the data behind an answer; raw, qfq and hfq map to the usual 复权
 * terms.
 */
export default {
  aria: '行情来源',
  bars: '{count} 根 K 线',
  detail: '{source}，读取于 {time}',
  barBoundary: '最后一根止于 {time}（{timezone}）',
  quality: {
    partial: '部分',
    stale: '过时',
    unavailable: '不可用',
    unknown: '未知',
    complete: '完整',
  },
  source: {
    market: '行情数据',
    web: '网页',
    news: '资讯',
    financial: '财务数据',
    data: '数据',
  },
  adjustment: {
    raw: '不复权',
    qfq: '前复权',
    hfq: '后复权',
  },
}
