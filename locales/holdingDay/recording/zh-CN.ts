/**
 * Simplified Chinese texts while screenshots are read; `{index}` comes before `{total}`.
 */
export default {
  reading: '正在读取第 {index} 张，共 {total} 张…',
  readingOne: '正在读取图片…',
  useRead: '使用已读内容',
  maybeUnread: '可能有图片未读取',
  underWay: '正在读取的持仓截图',
}
