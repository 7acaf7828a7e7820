/**
 * Holds the Simplified Chinese sector source names, short failure headings and longer
 * explanations.
 */
export default {
  sourceIndustry: '行业板块',
  sourceConcept: '概念板块',
  memberSource: '板块成分股',
  flowSource: '板块资金流向',
  busy: '服务繁忙',
  unavailable: '数据暂不可用',
  connectionFailed: '连接失败',
  checkNetwork: '请检查网络后重试。',
  permissionDenied: '无访问权限',
  noPermission: '当前账号无权查看该数据。',
}
