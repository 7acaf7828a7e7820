/**
 * Traditional Chinese texts for full data, with 資料 as the word for data.
 */
export default {
  fullData: '完整資料',
  detailLoading: '正在載入完整資料…',
}
