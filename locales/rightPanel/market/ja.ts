export default {
  title: '銘柄情報',
  emptyTitle: '銘柄を選択',
}
