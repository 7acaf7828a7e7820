/**
 * Gives Japanese unit names and relative times, one form per unit.
 */
export default {
  lots: 'ロット',
  shares: '株',
  justNow: 'たった今',
  minutesAgo: '{minutes}分前',
  hoursAgo: '{hours}時間前',
  daysAgo: '{days}日前',
}
