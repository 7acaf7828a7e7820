/**
 * Formats measured spans in Simplified Chinese: 1 and 30 give 1小时30分.
 */
export default {
  minutes: '{value}分钟',
  hours: '{value}小时',
  hoursMinutes: '{hours}小时{mins}分',
  days: '{value}天',
  barsAndTime: '{count} 根K线 | {time}',
}
