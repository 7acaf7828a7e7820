/**
 * Words load failures in Simplified Chinese, joining {label} without a space.
 */
export default {
  networkRetry: '{label}加载失败，请检查网络后重试。',
  reload: '重新加载',
  chart: '图表',
}
