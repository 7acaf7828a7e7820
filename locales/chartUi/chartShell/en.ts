/**
 * English countdown texts; days 2 and clock 03:15:00 give "2d 03:15:00".
 */
export default {
  countdownDaysClock: '{days}d {clock}',
  countdownOpensIn: 'Opens in {time}',
  countdownOpensInDays: 'Opens in {days}d',
}
