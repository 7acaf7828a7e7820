export default {
  seat: {
    hotMoney: '단타 자금 {name}',
    institution: '기관',
    northTop: '북향 상위 10',
  },
}
