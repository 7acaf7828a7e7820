export default {
  title: 'Watched stocks',
  count: 'Watching {count}',
  more: '{count} more',
  viewOnChart: 'Show {name} on the chart',
  goConverge: 'To the stocks',
  removeShort: 'Remove',
}
