export default {
  minutes: '{value} min',
  hours: '{value} h',
  hoursMinutes: '{hours} h {mins} min',
  days: '{value} d',
  barsAndTime: '{bars} bars | {time}',
}
