/**
 * Japanese text for a failed notification load, worded in polite form.
 */
export default {
  loadFailed: '通知を読み込めませんでした',
}
