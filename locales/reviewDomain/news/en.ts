/**
 * English reasons why a news item matters. sourceFallback is in lower case and fits in place of
 * {source}: "Reported by a news source".
 */
export default {
  reason: {
    watchlistHit: 'It names a stock of your watchlist',
    stocksAndConcepts: 'It links stocks with concepts',
    policy: 'A lead from policy',
    company: 'An event of a company',
    concepts: 'It concerns whole sectors',
    sourceFallback: 'a news source',
    sourceEvent: 'Reported by {source}',
    cctv: 'Evening news · signs of policy',
  },
}
