/**
 * Prefixes a chart time in Simplified Chinese as Beijing or local.
 */
export default {
  beijingTime: '北京时间 {time}',
  localTime: '本地时间 {time}',
}
