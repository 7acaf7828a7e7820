export default {
  moneyflow: 'Main force {sign}{value} × 100M',
  moneyflowWan: 'Main force {sign}{value} × 10K',
}
