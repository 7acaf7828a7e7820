/**
 * English texts for the empty Agent view, including the sign-in prompt.
 */
export default {
  title: 'Ask about the chart',
  description: 'Answers are about the chart that you see, and each figure names its source.',
  signIn: 'Sign in to ask questions.',
  signInAction: 'Sign in',
}
