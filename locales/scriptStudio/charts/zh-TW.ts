export default {
  returnDistribution: '報酬分布',
}
