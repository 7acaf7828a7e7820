/**
 * Simplified Chinese prompt asking the user to say the question aloud.
 */
export default {
  barHint: '请说出问题',
}
