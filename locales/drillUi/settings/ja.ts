export default {
  title: 'ランキング設定',
}
