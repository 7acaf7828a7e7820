/**
 * English run buttons and backtest settings; the percent sign sits in the text, so {value} is the
 * bare number, as in "commission 0.1%".
 */
export default {
  applyRun: 'Run',
  applyBacktest: 'Backtest',
  applyEditor: 'Run in the studio',
  params: {
    capital: 'capital {value}',
    commissionNone: 'no commission',
    commissionPercent: 'commission {value}%',
    commissionCash: 'commission {value}',
    qtyPercent: '{value}% of equity per order',
    qtyCash: '{value} per order',
    qtyFixed: 'quantity {value} per order',
  },
}
