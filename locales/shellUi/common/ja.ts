/**
 * Japanese words for retry and back, kept short enough for buttons.
 */
export default {
  retry: '再試行',
  back: '戻る',
}
