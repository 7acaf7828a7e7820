/**
 * Traditional Chinese labels for the data behind an answer; price adjustment is worded with 還原,
 * where Simplified Chinese has 复权.
 */
export default {
  aria: '行情來源',
  bars: '{count} 根 K 棒',
  detail: '{source}，讀取於 {time}',
  barBoundary: '最後一根止於 {time}（{timezone}）',
  quality: {
    partial: '部分',
    stale: '過時',
    unavailable: '無法使用',
    unknown: '未知',
    complete: '完整',
  },
  source: {
    market: '行情資料',
    web: '網頁',
    news: '新聞',
    financial: '財務資料',
    data: '資料',
  },
  adjustment: {
    raw: '未還原',
    qfq: '向前還原',
    hfq: '向後還原',
  },
}
