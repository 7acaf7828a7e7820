/**
 * Supplies the Traditional Chinese leaderboard title and a hint naming its rankings.
 */
export default {
  title: '排行榜',
  hint: '日榜、週榜、月榜和聯賽',
}
