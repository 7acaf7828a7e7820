export default {
  chartArea: '圖表',
}
