export default {
  pin: '置頂',
  unpin: '取消置頂',
  moveToGroup: '設定群組',
  remove: '移出自選',
  group: '群組',
  multiSelect: '可複選',
}
