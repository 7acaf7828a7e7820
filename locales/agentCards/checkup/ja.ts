/**
 * Japanese questions about the whole watchlist or the group `{name}`.
 */
export default {
  question: 'ウォッチリストを点検して、今日目立つ動きを教えて',
  questionGroup: 'ウォッチリストのグループ「{name}」を点検して、今日目立つ動きを教えて',
}
