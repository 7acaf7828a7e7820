/**
 * Traditional Chinese reasons why a news item matters; the watchlistHit text also says to review
 * it first.
 */
export default {
  reason: {
    watchlistHit: '命中自選，優先複盤',
    stocksAndConcepts: '同時關聯個股與概念',
    policy: '政策線索',
    company: '公司事件',
    concepts: '關聯板塊概念',
    sourceFallback: '新聞來源',
    sourceEvent: '{source}事件',
    cctv: '新聞聯播 · 政策風向',
  },
}
