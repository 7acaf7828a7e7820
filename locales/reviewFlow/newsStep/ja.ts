export default {
  enterWatchItems: '監視銘柄を見る',
}
