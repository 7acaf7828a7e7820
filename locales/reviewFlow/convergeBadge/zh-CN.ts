export default {
  moneyflow: '主力 {sign}{value}亿',
  moneyflowWan: '主力 {sign}{value}万',
}
