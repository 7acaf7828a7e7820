export default {
  title: '上榜設定',
}
