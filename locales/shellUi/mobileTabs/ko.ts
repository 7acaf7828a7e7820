/**
 * Korean tab names; 관심 is the short form of 관심종목 used elsewhere.
 */
export default {
  watchlist: '관심',
  chart: '차트',
  ai: 'AI',
  me: '내 정보',
}
