export default {
  pin: '置顶',
  unpin: '取消置顶',
  moveToGroup: '设置分组',
  remove: '移出自选',
  group: '分组',
  multiSelect: '可多选',
}
