/**
 * Korean names for market data sources and tools. Most labels end in the noun form 읽기, which suits
 * both groups; the snake_case keys are identifiers and are not translated.
 */
export default {
  source: {
    quotes: '시세',
    resonance: '신호 일치',
    rank: '순위',
    reference: '참고 데이터',
  },
  tool: {
    read_realtime_quote: '시세 읽기',
    read_market_overview: '시장 개요 읽기',
    read_resonance_score: '신호 일치 점수 읽기',
    read_chart_patterns: '차트 패턴 읽기',
    read_wyckoff_structure: '와이코프 구조 읽기',
    read_market_news: '속보 읽기',
    read_market_calendar: '경제·실적 일정 읽기',
    read_dragon_tiger_market: '시장 전체 용호방 읽기',
  },
  referenceTool: {
    read_stock_reference: '종목 참고 데이터 읽기',
    read_sector: '섹터 데이터 읽기',
    read_limit_pool: '상한가 종목 읽기',
    screen_stocks: '종목 검색',
    read_range_attribution: '구간의 사건 정리',
    read_futures_reference: '선물 참고 데이터 읽기',
  },
}
