export default {
  basePartial: '部分資料缺失',
}
