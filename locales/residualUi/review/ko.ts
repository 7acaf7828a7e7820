export default {
  initialCapital: '초기 자금',
  carriedFromYesterday: '지난 복기에서 이어짐',
  capitalIncrease: '입금',
  capitalDecrease: '출금',
  bookScreenshot: '증권사 화면({date})',
  bookManual: '직접 입력({date})',
}
