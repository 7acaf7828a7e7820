/**
 * Words the Simplified Chinese progress of an honor; pendingStreak and streakNow differ, so they
 * are not interchangeable.
 */
export default {
  pending: '{name}，尚未获得',
  obtained: '获得 {count} 次',
  bestRank: '最高第 {rank} 名',
  current: '当前持有',
  lastPeriod: '最近：{period}',
  pendingStreak: '已坚持 {value}',
  streakNow: '当前 {value}',
  streakBest: '最长 {value}',
  total: '累计 {value}',
  maxed: '已达最高级',
  toNext: '距下一级还差 {value}',
}
