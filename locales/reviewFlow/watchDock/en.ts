export default {
  title: 'Watched stocks',
  count: 'Watching {count}',
  more: '{count} more',
  viewOnChart: 'Show {name} on the chart',
  goConverge: 'To the stocks',
  removeShort: 'Remove',
  removeAll: 'Remove all',
  removeAllTitle: 'Remove all {count} watched stocks?',
  removeAllMessage: 'They leave the watch list and the plan of this review.',
}
