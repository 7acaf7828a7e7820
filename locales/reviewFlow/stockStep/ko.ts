export default {
  watchSource: {
    sector: '섹터',
    dragon: '용호방',
    opportunity: '종목 검색',
    news: '뉴스',
    watchlist: '관심종목',
    chart: '차트',
    manual: '직접 추가',
  },
}
