/**
 * Japanese texts for the quick look; `summary` has one wording for one trade or many.
 */
export default {
  notFound: 'この問題はもうありません',
  stillActive: '先に問題を終了してください',
  loading: '問題を読み込み中…',
  loadFailed: '問題を読み込めませんでした',
  summary: '取引{count}回、{wins}勝{losses}敗',
  openPlay: 'チャートで振り返る',
  chartAria: '問題のローソク足と取引',
  legend: 'Bは買い、Sは売り、色付きは保有期間です。ホイールか2本指で拡大できます。',
}
