export default {
  chartArea: '차트',
  account: '계정',
}
