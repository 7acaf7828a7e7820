export default {
  title: '行情资料',
  emptyTitle: '选择一个标的',
}
