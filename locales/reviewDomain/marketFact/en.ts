/**
 * One-line market facts in English. The score is out of 100, as sentimentHint explains, and limit
 * with 60 and 5 reads "60 limit-up · 5 limit-down".
 */
export default {
  sentiment: 'Sentiment {score} · {label}',
  sentimentHint:
    'Made from rising and falling stocks, limit-ups and limit-downs, northbound and main force flows, opened limit-ups, sealed orders and the longest row. The full score is 100.',
  breadth: '{up} up · {down} down',
  limit: '{up} limit-up · {down} limit-down',
  north: 'Northbound {amount}',
  capital: 'Main force {flow}',
}
