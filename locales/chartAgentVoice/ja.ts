/**
 * Japanese prompt inviting the user to speak a question, phrased politely.
 */
export default {
  barHint: '質問を話してください',
}
