/**
 * Korean headings for the day's notes; stock is worded as stocks being watched.
 */
export default {
  today: '그날의 노트',
  section: {
    market: '시장',
    sector: '섹터',
    opportunity: '기회',
    news: '뉴스',
    stock: '관찰 종목',
    holdings: '보유 종목',
    conclusion: '오늘의 결론',
    plan: '내일 계획',
  },
}
