export default {
  pin: '先頭に固定',
  unpin: '固定を解除',
  moveToGroup: 'グループを選択',
  remove: 'ウォッチリストから削除',
  group: 'グループ',
  multiSelect: '複数選択可',
}
