export default {
  invalidSpec: 'The screening conditions could not be read',
  runFailed: 'The search didn’t finish. Try again later.',
  industryUnavailable: 'Industry data isn’t available now',
  conceptUnavailable: 'Theme data isn’t available now',
  auctionUnavailable: 'The result of that day’s auction isn’t out yet',
  usDataWarming: 'US stock data is being prepared. Try again in a moment.',
  hkDataWarming: 'Hong Kong stock data is being prepared. Try again in a moment.',
  replayUnavailable: 'Searching is off during replay and training',
}
