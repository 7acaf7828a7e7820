/**
 * English prompt inviting the user to speak a question.
 */
export default {
  barHint: 'Speak your question',
}
