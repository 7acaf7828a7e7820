/**
 * Formats measured spans in Traditional Chinese: 1 and 30 give 1小時30分.
 */
export default {
  minutes: '{value}分鐘',
  hours: '{value}小時',
  hoursMinutes: '{hours}小時{mins}分',
  days: '{value}天',
  barsAndTime: '{count} 根K棒 | {time}',
}
