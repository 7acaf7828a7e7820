export default {
  returnDistribution: '수익률 분포',
}
