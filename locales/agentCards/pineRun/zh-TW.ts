/**
 * Traditional Chinese run buttons and backtest settings; the percent texts add the sign
 * themselves, so {value} comes without one.
 */
export default {
  applyRun: '執行',
  applyBacktest: '回測',
  applyEditor: '在工作室中執行',
  params: {
    capital: '初始資金 {value}',
    commissionNone: '無手續費',
    commissionPercent: '手續費 {value}%',
    commissionCash: '手續費 {value}',
    qtyPercent: '每次 {value}% 資金',
    qtyCash: '每次金額 {value}',
    qtyFixed: '每次數量 {value}',
  },
}
