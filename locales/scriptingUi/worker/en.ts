/**
 * English notices for script runs; {msg} ends its sentence and brings its own punctuation.
 */
export default {
  envUnavailable: 'Scripts cannot run here. Reload the page and try again.',
  cancelled: 'The run was canceled.',
  isolatedFailed: 'The script could not be run: {msg}',
}
