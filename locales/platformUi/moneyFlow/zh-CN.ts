/**
 * Words the money flow update status in Simplified Chinese. {countdown} comes before 后更新, so it
 * must read as a duration.
 */
export default {
  title: '官方资金流',
  updated: '已更新至 {date}',
  waitingToday: '正在等待今日更新',
  waitingTodayWithDate: '已更新至 {date}，正在等待今日更新。',
  countdownToday: '{countdown} 后更新',
  countdownTodayWithDate: '已更新至 {date} · {countdown} 后更新',
  countdownNextDay: '{date} 更新，还有 {countdown}',
  countdownDays: '{days} 天 {clock}',
  nextTradingDay: '下一交易日 {hour}:00 更新',
}
