export default {
  moneyflow: '주력자금 {sign}{value}억',
  moneyflowWan: '주력자금 {sign}{value}만',
}
