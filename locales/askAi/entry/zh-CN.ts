/**
 * Simplified Chinese notices on a prepared question; `duringReplay` says current data cannot be
 * asked about.
 */
export default {
  afterAnswer: '当前回答完成后，这个提问会放进输入框',
  appended: '已接在你写的内容后面',
  attachments: '输入框里还有之前添加的图片',
  duringReplay: '回放期间无法询问当前的数据',
  draftKept: '输入框里已有你的内容，所以没有发送这个提问',
}
