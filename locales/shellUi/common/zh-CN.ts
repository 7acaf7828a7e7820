/**
 * Simplified Chinese retry and back labels, which name no particular screen or task.
 */
export default {
  retry: '重试',
  back: '返回',
}
