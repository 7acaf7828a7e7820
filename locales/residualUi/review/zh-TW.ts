export default {
  initialCapital: '初始資金',
  carriedFromYesterday: '沿用自上次複盤',
  capitalIncrease: '轉入資金',
  capitalDecrease: '轉出資金',
  bookScreenshot: '券商截圖 {date}',
  bookManual: '手動輸入 {date}',
}
