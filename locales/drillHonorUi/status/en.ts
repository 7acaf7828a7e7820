/**
 * Words the English progress of an honor; obtained_one carries no {count}, and the {value} texts
 * expect an amount that already includes its unit.
 */
export default {
  pending: '{name}, not earned yet',
  obtained: 'Earned {count} times',
  obtained_one: 'Earned once',
  bestRank: 'Best #{rank}',
  current: 'Held now',
  lastPeriod: 'Last: {period}',
  pendingStreak: '{value} so far',
  streakNow: 'Now {value}',
  streakBest: 'Best {value}',
  total: '{value} in total',
  maxed: 'The highest level',
  toNext: '{value} to the next level',
}
