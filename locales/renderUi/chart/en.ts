/**
 * Prefixes a chart time in English as Beijing or local time.
 */
export default {
  beijingTime: 'Beijing time {time}',
  localTime: 'Local time {time}',
}
