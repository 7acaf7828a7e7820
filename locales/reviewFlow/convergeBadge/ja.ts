export default {
  moneyflow: '大口資金 {sign}{value}億',
  moneyflowWan: '大口資金 {sign}{value}万',
}
