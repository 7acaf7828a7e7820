export default {
  chartArea: 'チャート',
}
