export default {
  seat: {
    hotMoney: '短期筋',
    institution: '機関投資家',
    northTop: '北向き上位10',
  },
}
