export default {
  moneyflow: '주력 {sign}{value}억',
  moneyflowWan: '주력 {sign}{value}만',
}
