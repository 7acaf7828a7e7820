/**
 * Labels the honors list in English; recentSep goes between the names that fill {names}, so its
 * trailing space matters.
 */
export default {
  title: 'Honors',
  all: 'All',
  collapse: 'Less',
  empty: 'The first one comes with 3 days in a row',
  recent: 'New: {names}',
  recentSep: ', ',
  detailsAria: 'All honors',
  periodsMore: 'All {count} times',
  periodsMoreDays: 'All {count} days',
  periodsLess: 'Fewer',
  progress: '{name}, {value} of {next}',
}
