export default {
  quality: {
    partial: '部分数据缺失',
    warming: '数据仍在补齐',
    stale: '显示的是较早的数据',
  },
}
