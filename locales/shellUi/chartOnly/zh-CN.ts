export default {
  chartArea: '图表',
}
