/**
 * Words the Traditional Chinese progress of an honor; {value} must bring its own unit, as in "累計 5
 * 題".
 */
export default {
  pending: '{name}，尚未獲得',
  obtained: '獲得 {count} 次',
  bestRank: '最高第 {rank} 名',
  current: '目前持有',
  lastPeriod: '最近：{period}',
  pendingStreak: '已堅持 {value}',
  streakNow: '目前 {value}',
  streakBest: '最長 {value}',
  total: '累計 {value}',
  maxed: '已達最高級',
  toNext: '距下一級還差 {value}',
}
