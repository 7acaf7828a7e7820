export default {
  title: 'Honours',
  all: 'All',
  collapse: 'Less',
  empty: 'The first one comes with 3 days in a row',
  recent: 'New: {names}',
  recentSep: ', ',
  detailsAria: 'All honours',
  periodsMore: 'All {count} times',
  periodsLess: 'Fewer',
  progress: '{name}, {value} of {next}',
}
