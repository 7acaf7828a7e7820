/**
 * Japanese countdown texts; {time} follows 開始まで directly, without a space.
 */
export default {
  countdownDaysClock: '{days}日 {clock}',
  countdownOpensIn: '開始まで{time}',
  countdownOpensInDays: '{days}日後に開始',
}
