/**
 * Short English badges on a stock. resonanceVotes shows long and short votes, its tip adds the
 * neutral ones, and fail names the figure that is too high.
 */
export default {
  moneyflow: 'Main force {sign}{amount}',
  resonanceVotes: '{long} long, {short} short',
  resonanceVotesTip: 'Indicator votes: {long} long, {short} short, {neutral} neutral',
  limitUp: 'Limit up',
  dragon: 'Dragon-Tiger list',
  fail: {
    pe: 'High P/E',
    pb: 'High P/B',
    turnoverRate: 'High turnover rate',
    volumeRatio: 'High vol ratio',
  },
}
