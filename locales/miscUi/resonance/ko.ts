/**
 * Korean vote summary wording; 모두 marks unanimous votes and 우세 a majority, so 4 of 5 suits the
 * latter.
 */
export default {
  title: '다른 주기',
  refresh: '새로고침',
  scanning: '확인 중…',
  noData: '결과 없음',
  bullishStrong: '모두 강세 · {bullish}/{total}',
  bullish: '강세 우세 · {bullish}/{total}',
  bearishStrong: '모두 약세 · {bearish}/{total}',
  bearish: '약세 우세 · {bearish}/{total}',
  mixed: '혼조 · 강세 {bullish}, 약세 {bearish}',
  aria: '주기별 투표: {summary}',
  defaultsHint: '이 표시등은 기본 지표와 기준을 사용합니다.',
}
