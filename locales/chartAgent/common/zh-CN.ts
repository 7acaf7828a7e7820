export default {
  beijingTime: '北京时间',
  localTime: '本地时间',
  undo: '撤销',
}
