export default {
  seat: {
    hotMoney: '단타 자금',
    institution: '기관',
    northTop: '북향 상위 10',
  },
}
