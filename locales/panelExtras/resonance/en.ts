/**
 * Wording for daily vote tags on a stock list and for sorting by them. Cancelling the sort
 * promises the user's own order back.
 */
export default {
  showTags: 'Resonance tags',
  daily: 'Daily resonance',
  incomplete: 'Some tags are missing',
  issuesTooltip: 'Some stocks have too few daily bars, or their votes could not be loaded.',
  sortByLong: 'Sort by long votes',
  sortTooltip: 'The stocks with the most long votes come first',
  cancelSort: 'Stop sorting',
  cancelSortTooltip: 'Return to your own order',
  votes: 'Long {long} · Short {short} · Neutral {neutral}',
}
