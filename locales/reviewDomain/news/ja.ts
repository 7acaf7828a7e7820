/**
 * Japanese reasons why a news item matters; sourceFallback fits in place of {source}, giving
 * "ニュース元の報道".
 */
export default {
  reason: {
    watchlistHit: 'ウォッチの銘柄に触れています',
    stocksAndConcepts: '銘柄とテーマの両方に関わります',
    policy: '政策の手がかり',
    company: '企業の出来事',
    concepts: 'セクター全体に関わります',
    sourceFallback: 'ニュース元',
    sourceEvent: '{source}の報道',
    cctv: '国営ニュース · 政策の風向き',
  },
}
