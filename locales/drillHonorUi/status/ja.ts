/**
 * Words the Japanese progress of an honor; pendingStreak and streakNow read the same but remain
 * separate keys.
 */
export default {
  pending: '{name}（未獲得）',
  obtained: '{count}回獲得',
  bestRank: '最高{rank}位',
  current: '現在保持',
  lastPeriod: '直近：{period}',
  pendingStreak: '現在{value}',
  streakNow: '現在{value}',
  streakBest: '最長{value}',
  total: '累計{value}',
  maxed: '最高レベル',
  toNext: '次のレベルまで{value}',
}
