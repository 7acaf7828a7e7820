export default {
  seat: {
    hotMoney: '游资 {name}',
    institution: '机构',
    northTop: '北向前十',
  },
}
