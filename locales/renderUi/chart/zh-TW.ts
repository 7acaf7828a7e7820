/**
 * Prefixes a chart time in Traditional Chinese as Beijing or local.
 */
export default {
  beijingTime: '北京時間 {time}',
  localTime: '本地時間 {time}',
}
