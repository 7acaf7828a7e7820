/**
 * Traditional Chinese texts while screenshots are read; `{index}` comes before `{total}`.
 */
export default {
  reading: '正在讀取第 {index} 張，共 {total} 張…',
  readingOne: '正在讀取圖片…',
  useRead: '使用已讀內容',
  maybeUnread: '可能有圖片未讀取',
  underWay: '正在讀取的持股截圖',
}
