/**
 * English stock list text; partial tells the reader the list is cut, for example the first 50 of
 * 120.
 */
export default {
  title: 'Stocks',
  symbol: 'Name',
  held: 'Held',
  more: '{n} more stocks',
  moreRows: '{n} more rows',
  partial: 'Only the first {listed} of {total} stocks are listed',
  showAll: 'Show all {n} stocks',
  hideAll: 'Hide',
  empty: 'No stocks',
  openAria: 'Open {name} on the main chart',
}
