/**
 * Prefixes a chart time in Japanese as Beijing or local time.
 */
export default {
  beijingTime: '北京時間 {time}',
  localTime: 'ローカル時間 {time}',
}
