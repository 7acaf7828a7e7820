/**
 * English reasons why a stock search gives no result. The two warming texts describe a passing
 * state and invite another try, while replayUnavailable holds during replay and training.
 */
export default {
  invalidSpec: 'The screening conditions could not be read',
  runFailed: 'The search did not finish. Try again later.',
  industryUnavailable: 'Industry data is not available now',
  conceptUnavailable: 'Concept data is not available now',
  auctionUnavailable: "The result of that day's auction is not out yet",
  usDataWarming: 'US stock data is being prepared. Try again in a moment.',
  hkDataWarming: 'Hong Kong stock data is being prepared. Try again in a moment.',
  replayUnavailable: 'Searching is off during replay and training',
}
