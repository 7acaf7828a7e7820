export default {
  returnDistribution: '收益分布',
}
