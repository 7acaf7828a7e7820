/**
 * Holds the Traditional Chinese sector source names, short failure headings and longer
 * explanations.
 */
export default {
  sourceIndustry: '產業板塊',
  sourceConcept: '概念板塊',
  memberSource: '板塊成分股',
  flowSource: '板塊資金流向',
  busy: '服務忙碌中',
  unavailable: '資料暫時無法使用',
  connectionFailed: '連線失敗',
  checkNetwork: '請檢查網路後重試。',
  permissionDenied: '無存取權限',
  noPermission: '目前帳號無權查看此資料。',
}
