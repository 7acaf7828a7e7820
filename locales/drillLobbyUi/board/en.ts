/**
 * Supplies the English leaderboard title and a hint naming its rankings.
 */
export default {
  title: 'Leaderboard',
  hint: 'Day, week, month and league',
}
