/**
 * Traditional Chinese loading text and the name of the daily timeframe.
 */
export default {
  loading: '載入中…',
  tfDay: '日線',
}
