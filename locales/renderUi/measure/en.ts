/**
 * Formats measured spans in English: 1 and 30 give "1 h 30 min".
 */
export default {
  minutes: '{value} min',
  hours: '{value} h',
  hoursMinutes: '{hours} h {mins} min',
  days: '{value} d',
  barsAndTime: '{count} bars | {time}',
  barsAndTime_one: '{count} bar | {time}',
}
