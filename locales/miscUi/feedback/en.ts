/**
 * General loading, failure and notification wording; a count of 1 needs notifyOverflow_one to read
 * correctly.
 */
export default {
  loadingPlain: 'Loading',
  loadingDots: 'Loading…',
  loadFailed: 'Failed to load',
  retry: 'Try again',
  or: 'or',
  notify: 'Notifications',
  notifyOverflow: '{count} more notifications',
  notifyOverflow_one: '{count} more notification',
}
