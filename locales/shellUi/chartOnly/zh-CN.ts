export default {
  chartArea: '图表',
  account: '账号',
}
