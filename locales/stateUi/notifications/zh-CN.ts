/**
 * Simplified Chinese text for a failed notification load, without closing punctuation.
 */
export default {
  loadFailed: '通知加载失败',
}
