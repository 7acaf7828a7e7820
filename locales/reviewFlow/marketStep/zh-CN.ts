export default {
  dataThrough: '{date} 数据',
}
