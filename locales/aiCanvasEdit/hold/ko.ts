/**
 * Korean holdings text; the counter 종목 follows {n}, and one summary omits {day}.
 */
export default {
  summary: '보유 {n}종목, 마지막 기록 {day}',
  summaryNoDay: '장부에 {n}종목',
  record: '보유 종목 기록',
  dragHint: '증권사 보유 목록의 화면 캡처를 끌어다 놓을 수 있습니다.',
  withWatch: '관심종목도 포함',
}
