export default {
  chartArea: '圖表',
  account: '帳號',
}
