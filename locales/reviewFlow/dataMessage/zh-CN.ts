export default {
  basePartial: '部分数据缺失',
}
