/**
 * Japanese texts while screenshots are read; `{total}` comes before `{index}`.
 */
export default {
  reading: '{total}枚中{index}枚目を読み取り中…',
  readingOne: '画像を読み取り中…',
  useRead: '読み取った分を使う',
  maybeUnread: '未読み取りの画像があるかもしれません',
  underWay: '読み取り中の保有銘柄の画像',
}
