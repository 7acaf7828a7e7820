/**
 * Simplified Chinese notices for script runs; {msg} carries the reason for a failure.
 */
export default {
  envUnavailable: '当前环境无法运行脚本，请刷新页面后重试。',
  cancelled: '运行已取消。',
  isolatedFailed: '脚本未能运行：{msg}',
}
