/**
 * Simplified Chinese messages for failed canvas actions; `canvasLimit` asks the user to delete a
 * canvas first.
 */
export default {
  disabled: 'AI 画布目前不可用',
  notFound: '这个画布已被删除',
  conflict: '另一台设备修改了这个画布。请加载最新版本后重试。',
  rateLimited: '请求过于频繁。请稍后重试。',
  inProgress: '上一次运行尚未结束',
  unavailable: '服务暂时不可用。请稍后重试。',
  closing: '账号正在注销，画布无法再运行',
  canvasLimit: '画布数量已达上限。请先删除不需要的画布。',
  generic: '操作未完成。请稍后重试。',
}
