/**
 * Traditional Chinese notices for script runs; {msg} carries the reason for a failure.
 */
export default {
  envUnavailable: '目前環境無法執行腳本，請重新整理頁面後再試。',
  cancelled: '執行已取消。',
  isolatedFailed: '腳本未能執行：{msg}',
}
