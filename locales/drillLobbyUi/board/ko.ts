/**
 * Supplies the Korean leaderboard title and a hint naming its rankings.
 */
export default {
  title: '랭킹',
  hint: '일간·주간·월간과 리그',
}
