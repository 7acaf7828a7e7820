export default {
  multiLayoutAria: 'チャート一覧',
  cellLabel: 'チャート{index}',
  emptyTitle: '銘柄が未選択です',
}
