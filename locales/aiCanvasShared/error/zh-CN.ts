export default {
  disabled: 'AI 复盘目前不可用',
  notFound: '这个复盘流程已不存在',
  conflict: '另一台设备已修改此流程，请载入最新版本后再试',
  rateLimited: '请求过于频繁，请稍后再试',
  inProgress: '上一次运行尚未结束',
  unavailable: '服务暂时不可用，请稍后再试',
  closing: '账号正在注销，无法再运行',
  canvasLimit: '复盘流程数量已达上限，请先删除不需要的',
  generic: '操作未完成，请重试',
}
