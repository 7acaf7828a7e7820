/**
 * Simplified Chinese dataset texts; toolDiscover speaks of reading the dataset catalog.
 */
export default {
  toolDiscover: '读取研究数据目录',
  toolRead: '读取研究数据',
  notIntegrated: '数据集暂未接入',
  scopeRestricted: '数据集未开放',
}
