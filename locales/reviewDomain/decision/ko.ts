/**
 * Korean names for holding decisions; reduce sells a part, exit sells the whole position.
 */
export default {
  hold: '보유',
  add: '추가 매수',
  reduce: '일부 매도',
  exit: '전량 매도',
  watch: '관찰',
  unknown: '미정',
}
