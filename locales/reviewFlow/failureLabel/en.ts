/**
 * Readable English names for the review's data sets; marketDailyAggregate means totals,
 * marketDaily the daily figures themselves.
 */
export default {
  limitList: 'Limit-ups and limit-downs',
  indexQuotes: 'Indices',
  northFlow: 'Northbound flow',
  marketDailyAggregate: 'Market totals',
  marketDaily: 'Daily figures',
  marketSample: 'Rising and falling stocks',
  fundFlow: 'Money flow',
  sectorNews: 'News of the sector',
}
