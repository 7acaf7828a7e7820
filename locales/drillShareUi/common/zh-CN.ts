/**
 * Simplified Chinese loading text and the name of the daily timeframe.
 */
export default {
  loading: '加载中…',
  tfDay: '日线',
}
