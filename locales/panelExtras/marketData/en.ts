/**
 * Quote status wording. Delayed means an earlier quote is still shown; offline means none has
 * arrived yet.
 */
export default {
  loading: 'Loading…',
  notSelected: 'No instrument',
  quoteMissing: 'No quote for this instrument',
  quoteUnavailable: 'Failed to load the quote',
  delayed: 'Delayed',
  delayedDetail: 'Showing the last quote received',
  offline: 'Offline',
  offlineDetail: 'No quote has arrived yet',
}
