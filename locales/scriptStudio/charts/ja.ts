export default {
  returnDistribution: '収益率の分布',
}
