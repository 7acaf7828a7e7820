export default {
  loadingPlain: '載入中',
  loadingDots: '載入中…',
  loadFailed: '載入失敗',
  retry: '重試',
  or: '或',
}
