/**
 * Words failed requests in Traditional Chinese; failedStatus uses full-width brackets around
 * {status}.
 */
export default {
  timeout: '請求逾時，請稍後重試。',
  network: '網路連線失敗，請檢查網路後重試。',
  invalidResponse: '無法讀取伺服器的回應',
  failedStatus: '請求失敗（{status}）',
  failed: '請求失敗',
  failedRetry: '請求失敗，請稍後重試。',
  accountFull: '帳號的儲存空間已滿。請刪除不再需要的內容後重試。',
}
