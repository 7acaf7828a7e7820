/**
 * Korean prompt inviting the user to speak a question, phrased politely.
 */
export default {
  barHint: '질문을 말하세요',
}
