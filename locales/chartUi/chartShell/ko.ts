/**
 * Korean countdown texts; {days} attaches directly to 일, as in "2일 후 개장".
 */
export default {
  countdownDaysClock: '{days}일 {clock}',
  countdownOpensIn: '개장까지 {time}',
  countdownOpensInDays: '{days}일 후 개장',
}
