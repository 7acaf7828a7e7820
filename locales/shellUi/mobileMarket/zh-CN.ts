/**
 * Simplified Chinese texts for full data; both strings use the same term, 完整数据.
 */
export default {
  fullData: '完整数据',
  detailLoading: '正在加载完整数据…',
}
