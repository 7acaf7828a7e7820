/**
 * Korean labels for the data behind an answer. The adjustment texts name the reference point,
 * current or listing, instead of a forward or backward direction.
 */
export default {
  aria: '답변에 쓴 시세 데이터',
  bars: '{count}봉',
  detail: '{source}, {time}에 조회',
  barBoundary: '마지막 봉 종료 {time} ({timezone})',
  quality: {
    partial: '일부',
    stale: '오래됨',
    unavailable: '사용 불가',
    unknown: '알 수 없음',
    complete: '완전',
  },
  source: {
    market: '시세 데이터',
    web: '웹',
    news: '뉴스',
    financial: '재무 데이터',
    data: '데이터',
  },
  adjustment: {
    raw: '원주가',
    qfq: '현재 기준 수정',
    hfq: '상장 기준 수정',
  },
}
