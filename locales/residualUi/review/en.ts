export default {
  initialCapital: 'Initial capital',
  carriedFromYesterday: 'Carried over from the last review',
  capitalIncrease: 'Deposit',
  capitalDecrease: 'Withdrawal',
  bookScreenshot: 'Broker screenshot, {date}',
  bookManual: 'Entered by hand, {date}',
}
