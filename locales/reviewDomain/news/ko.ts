/**
 * Korean reasons why a news item matters; sourceFallback fits in place of {source}, giving "뉴스 출처
 * 보도".
 */
export default {
  reason: {
    watchlistHit: '관심종목이 언급되었습니다',
    stocksAndConcepts: '종목과 테마가 함께 걸려 있습니다',
    policy: '정책 단서',
    company: '기업 이벤트',
    concepts: '섹터 전체와 관련됩니다',
    sourceFallback: '뉴스 출처',
    sourceEvent: '{source} 보도',
    cctv: '국영 뉴스 · 정책 방향',
  },
}
