/**
 * Explains sync failures in Traditional Chinese, stating each time that the scripts are kept
 * locally.
 */
export default {
  versionCopy: '{title}（雲端版本）',
  authExpired: '登入已過期，腳本已儲存在本機。重新登入後會繼續同步。',
  network: '網路無法使用，腳本已儲存在本機。',
  server: '伺服器暫時無法使用，腳本已儲存在本機。',
  failed: '腳本未能同步，已儲存在本機。',
  tooMany: '僅儲存在本機：{titles}。一個帳號最多同步 {limit} 個腳本。',
  tooLong: '僅儲存在本機：{titles}。一個腳本最多 {limit} 個字元。',
  malformed: '僅儲存在本機：{titles}。請縮短名稱、說明或標籤。',
}
