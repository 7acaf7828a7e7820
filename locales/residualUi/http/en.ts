/**
 * Words failed requests in English. failedStatus shows a code through {status}, failed does
 * without one, and failedRetry adds advice to try later.
 */
export default {
  timeout: 'The request timed out. Try again later.',
  network: 'Could not connect. Check your network and try again.',
  invalidResponse: 'The server sent a response that could not be read',
  failedStatus: 'The request failed ({status})',
  failed: 'The request failed',
  failedRetry: 'The request failed. Try again later.',
  accountFull: 'Your account is full. Delete what you no longer need and try again.',
}
