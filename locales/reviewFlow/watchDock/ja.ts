export default {
  title: '監視銘柄',
  count: '監視中{count}銘柄',
  more: '他{count}銘柄',
  viewOnChart: '{name}をチャートで見る',
  goConverge: '監視銘柄へ',
  removeShort: '外す',
  removeAll: 'すべて削除',
  removeAllTitle: '監視中の{count}銘柄をすべて削除しますか？',
  removeAllMessage: 'この振り返りの監視銘柄と売買プランから外れます。',
}
