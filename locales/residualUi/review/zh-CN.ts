export default {
  initialCapital: '初始资金',
  carriedFromYesterday: '沿用自上次复盘',
  capitalIncrease: '转入资金',
  capitalDecrease: '转出资金',
  bookScreenshot: '券商截图 {date}',
  bookManual: '手动录入 {date}',
}
