export default {
  loadingPlain: 'Loading',
  loadingDots: 'Loading…',
  loadFailed: 'Failed to load',
  retry: 'Try again',
  or: 'or',
}
