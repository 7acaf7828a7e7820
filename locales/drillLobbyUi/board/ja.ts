/**
 * Supplies the Japanese leaderboard title and a hint naming its rankings.
 */
export default {
  title: 'ランキング',
  hint: '日・週・月とリーグ',
}
