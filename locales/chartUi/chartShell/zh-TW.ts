/**
 * Traditional Chinese countdown texts; days 2 gives "2天後開盤" before the market opens.
 */
export default {
  countdownDaysClock: '{days}天 {clock}',
  countdownOpensIn: '距開盤 {time}',
  countdownOpensInDays: '{days}天後開盤',
}
