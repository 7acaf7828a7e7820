/**
 * Traditional Chinese connection limit wording; duration units are part of the text, so pass bare
 * numbers for {n}, {h} and {m}.
 */
export default {
  title: '即時連線數已達上限',
  message: '此視窗的即時行情已暫停。請關閉其他視窗後重新連線。',
  messageWithLimit: '每個帳號最多同時保持 {limit} 個連線，此視窗的即時行情已暫停。請關閉其他視窗後重新連線。',
  client: '用戶端',
  connected: '已連線',
  reconnect: '重新連線',
  clients: {
    web: '瀏覽器',
    desktop: '桌面版',
    mobile: '手機版',
  },
  duration: {
    seconds: '{n} 秒',
    minutes: '{n} 分鐘',
    hoursMinutes: '{h} 小時 {m} 分鐘',
  },
}
