export default {
  enterWatchItems: '查看觀察股',
}
