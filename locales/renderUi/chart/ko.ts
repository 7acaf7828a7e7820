/**
 * Prefixes a chart time in Korean as Beijing or local time.
 */
export default {
  beijingTime: '베이징 시간 {time}',
  localTime: '로컬 시간 {time}',
}
