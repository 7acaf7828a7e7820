/**
 * Simplified Chinese connection limit wording; messageWithLimit opens with the per-account limit,
 * and message leaves the number out.
 */
export default {
  title: '实时连接数已达上限',
  message: '此窗口的实时行情已暂停。请关闭其他窗口后重新连接。',
  messageWithLimit: '每个账号最多同时保持 {limit} 个连接，此窗口的实时行情已暂停。请关闭其他窗口后重新连接。',
  client: '客户端',
  connected: '已连接',
  reconnect: '重新连接',
  clients: {
    web: '浏览器',
    desktop: '桌面端',
    mobile: '手机端',
  },
  duration: {
    seconds: '{n} 秒',
    minutes: '{n} 分钟',
    hoursMinutes: '{h} 小时 {m} 分钟',
  },
}
