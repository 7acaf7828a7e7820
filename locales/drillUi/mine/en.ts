/**
 * English texts for a signed-out visitor and for an empty question list.
 */
export default {
  loginTitle: 'Your training belongs to your account',
  loginHint: "Sign in to play the day's question and to keep your results.",
  loginAction: 'Sign in',
  emptyTitle: 'No questions yet',
}
