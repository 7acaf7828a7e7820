/**
 * Simplified Chinese countdown texts; days 2 gives "2天后开盘" before the market opens.
 */
export default {
  countdownDaysClock: '{days}天 {clock}',
  countdownOpensIn: '距开盘 {time}',
  countdownOpensInDays: '{days}天后开盘',
}
