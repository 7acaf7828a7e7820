export default {
  chartArea: '차트',
}
