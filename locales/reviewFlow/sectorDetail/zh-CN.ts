export default {
  seat: {
    hotMoney: '游资',
    institution: '机构',
    northTop: '北向前十',
  },
}
