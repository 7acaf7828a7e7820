/**
 * Korean hints and evidence for five steps; the counter joins {count} directly, so 3 reads "3종목"
 * for stocks.
 */
export default {
  stepHint: {
    market: '체크리스트를 모두 확인',
    sector: '섹터에서 1종목 이상 관찰',
    dragon: '용호방에서 1종목 이상 관찰',
    news: '뉴스를 1건 이상 분류',
    stock: '1종목 이상 유지(권장 5~10종목)',
  },
  evidence: {
    marketChecked: '체크리스트 완료',
    sectorWatch: '섹터 관찰 {count}종목',
    dragonWatch: '용호방 관찰 {count}종목',
    newsHandled: '분류한 뉴스 {count}건',
    stockConverged: '유지 {count}종목',
  },
}
