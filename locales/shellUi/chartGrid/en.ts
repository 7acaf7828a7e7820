export default {
  multiLayoutAria: 'Charts',
  cellLabel: 'Chart {index}',
  emptyTitle: 'No instrument yet',
}
