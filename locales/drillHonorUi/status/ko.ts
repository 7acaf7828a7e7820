/**
 * Words the Korean progress of an honor; {value} needs its unit included, since no text here adds
 * one.
 */
export default {
  pending: '{name} (미획득)',
  obtained: '{count}회 획득',
  bestRank: '최고 {rank}위',
  current: '현재 보유',
  lastPeriod: '최근: {period}',
  pendingStreak: '현재 {value}',
  streakNow: '현재 {value}',
  streakBest: '최장 {value}',
  total: '누적 {value}',
  maxed: '최고 단계',
  toNext: '다음 단계까지 {value}',
}
