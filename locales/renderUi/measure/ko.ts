/**
 * Formats measured spans in Korean: 1 and 30 give 1시간 30분.
 */
export default {
  minutes: '{value}분',
  hours: '{value}시간',
  hoursMinutes: '{hours}시간 {mins}분',
  days: '{value}일',
  barsAndTime: '{count}봉 | {time}',
}
