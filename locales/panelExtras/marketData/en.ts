export default {
  loading: 'Loading…',
  notSelected: 'No instrument',
  quoteMissing: 'No quote for this instrument',
  quoteUnavailable: 'The quote could not be loaded',
  delayed: 'Delayed',
  delayedDetail: 'Showing the last quote received',
  offline: 'Offline',
  offlineDetail: 'No quote has arrived yet',
}
