/**
 * English text asking whether an answer helped, with a way to decline.
 */
export default {
  prompt: 'Was this helpful?',
  dismiss: 'Not now',
}
