export default {
  chartArea: 'チャート',
  account: 'アカウント',
}
