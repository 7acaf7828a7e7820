export default {
  title: 'Market data',
  emptyTitle: 'Choose an instrument',
}
