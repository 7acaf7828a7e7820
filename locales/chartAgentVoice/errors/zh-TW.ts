export default {
  failed: '無法辨識錄音',
  empty: '沒有聽到語音',
}
