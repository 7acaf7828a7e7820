/**
 * Words the money flow update status in Japanese. Dated variants open with {date}時点, then the
 * waiting or countdown text.
 */
export default {
  title: '公式の資金フロー',
  updated: '{date}時点',
  waitingToday: '本日分の更新を待っています',
  waitingTodayWithDate: '{date}時点。本日分の更新を待っています。',
  countdownToday: '更新まで {countdown}',
  countdownTodayWithDate: '{date}時点 · 更新まで {countdown}',
  countdownNextDay: '次回更新 {date}、あと {countdown}',
  countdownDays: '{days}日 {clock}',
  nextTradingDay: '次の取引日の{hour}:00に更新',
}
