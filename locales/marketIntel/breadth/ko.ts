/**
 * Korean breadth wording; a space precedes the count, as in 상승 12.
 */
export default {
  rise: '상승 {count}',
  flat: '보합 {count}',
  fall: '하락 {count}',
  trackAria: '상승 {up}%, 하락 {down}%',
  rowsAria: '등락률별 종목 수',
}
