/**
 * English sign-in prompt, explaining that canvases and results live in the account.
 */
export default {
  title: 'Sign in to use canvases',
  hint: 'Your canvases and their results are kept in your account.',
}
