/**
 * Formats measured spans in Japanese: 1 and 30 give 1時間30分.
 */
export default {
  minutes: '{value}分',
  hours: '{value}時間',
  hoursMinutes: '{hours}時間{mins}分',
  days: '{value}日',
  barsAndTime: '{count}本 | {time}',
}
