/**
 * Japanese texts for the full data; the waiting text just says data is loading.
 */
export default {
  fullData: 'すべてのデータ',
  detailLoading: 'データを読み込み中…',
}
