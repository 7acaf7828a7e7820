/**
 * Simplified Chinese reasons why a news item matters; the watchlistHit text also says to review it
 * first.
 */
export default {
  reason: {
    watchlistHit: '命中自选，优先复盘',
    stocksAndConcepts: '同时关联个股与概念',
    policy: '政策线索',
    company: '公司事件',
    concepts: '关联板块概念',
    sourceFallback: '资讯源',
    sourceEvent: '{source}事件',
    cctv: '新闻联播 · 政策风向',
  },
}
