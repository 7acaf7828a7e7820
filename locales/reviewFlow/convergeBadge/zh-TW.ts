export default {
  moneyflow: '主力 {sign}{value}億',
  moneyflowWan: '主力 {sign}{value}萬',
}
