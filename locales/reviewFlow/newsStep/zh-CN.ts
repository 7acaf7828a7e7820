export default {
  enterWatchItems: '查看观察股',
}
