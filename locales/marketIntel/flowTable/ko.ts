/**
 * Korean flow table wording; one form serves any count, as in 3일 연속 유입.
 */
export default {
  mainNet: '주력 순액',
  trend: '추이',
  totalDays: '{count}일 합계',
  streakIn: '{count}일 연속 유입',
  streakOut: '{count}일 연속 유출',
}
