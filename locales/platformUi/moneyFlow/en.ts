/**
 * Words the money flow panel's update status in English. Waiting and countdown texts come with and
 * without {date}; countdownDays puts days before a clock.
 */
export default {
  title: 'Official money flow',
  updated: 'As of {date}',
  waitingToday: "Today's figures are on their way",
  waitingTodayWithDate: "As of {date}. Today's figures are on their way.",
  countdownToday: 'Next update in {countdown}',
  countdownTodayWithDate: 'As of {date} · next update in {countdown}',
  countdownNextDay: 'Next update {date}, in {countdown}',
  countdownDays: '{days} d {clock}',
  nextTradingDay: 'Updated at {hour}:00 on the next trading day',
}
