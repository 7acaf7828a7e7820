/**
 * Japanese loading text and the name of the daily timeframe.
 */
export default {
  loading: '読み込み中…',
  tfDay: '日足',
}
