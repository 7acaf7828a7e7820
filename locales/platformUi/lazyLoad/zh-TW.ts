/**
 * Words load failures in Traditional Chinese, joining {label} without a space.
 */
export default {
  networkRetry: '{label}載入失敗，請檢查網路後重試。',
  reload: '重新載入',
  chart: '圖表',
}
