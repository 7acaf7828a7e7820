/**
 * English names of the mobile tabs, each a word or abbreviation for narrow space.
 */
export default {
  watchlist: 'Watchlist',
  chart: 'Chart',
  ai: 'AI',
  me: 'Me',
}
