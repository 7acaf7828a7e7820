/**
 * Traditional Chinese voice input errors; empty means silence, failed means the recording broke.
 */
export default {
  failed: '錄音未能完成，請重試。',
  empty: '沒有聽到語音',
  insecureContext: '使用麥克風需要透過安全連線開啟本頁',
  unsupported: '此瀏覽器無法錄音',
  permissionDenied: '麥克風已被封鎖，請在瀏覽器中允許本頁使用。',
  noDevice: '找不到麥克風',
}
