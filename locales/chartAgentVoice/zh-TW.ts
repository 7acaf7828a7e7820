/**
 * Traditional Chinese prompt asking the user to say the question aloud.
 */
export default {
  barHint: '請說出問題',
}
