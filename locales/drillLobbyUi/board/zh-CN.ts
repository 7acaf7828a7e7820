/**
 * Supplies the Simplified Chinese leaderboard title and a hint naming its rankings.
 */
export default {
  title: '排行榜',
  hint: '日榜、周榜、月榜和联赛',
}
