/**
 * Korean texts for the full data view and the time it takes to load.
 */
export default {
  fullData: '전체 데이터',
  detailLoading: '데이터를 불러오는 중…',
}
