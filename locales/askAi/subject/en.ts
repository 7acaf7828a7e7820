/**
 * English sentences that tell the AI what a question is about. Placeholders take finished text,
 * such as a list in {holdings}; `newsOf` adds the symbol to `news`.
 */
export default {
  alert: '{symbol}: the alert "{alert}" ({condition}) was hit at {time}, reading {reading}',
  news: 'The news of {time}',
  newsOf: 'The news of {time} about {symbol}',
  financials: 'The financials of {symbol} over {periods}',
  valuation: 'The valuation of {symbol}: {metrics}',
  ratings: 'What analysts say of {symbol}: {summary}',
  events: 'The events of {symbol}',
  trade: 'My trades in {symbol}. Bought: {buy}. Sold: {sell}',
  holdings: 'My holdings on {date}: {holdings}',
}
