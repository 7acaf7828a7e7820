/**
 * Simplified Chinese run buttons and backtest settings; a {value} of 10 in qtyPercent reads as 10%
 * of funds each time.
 */
export default {
  applyRun: '运行',
  applyBacktest: '回测',
  applyEditor: '在工作室中运行',
  params: {
    capital: '初始资金 {value}',
    commissionNone: '无手续费',
    commissionPercent: '手续费 {value}%',
    commissionCash: '手续费 {value}',
    qtyPercent: '每次 {value}% 资金',
    qtyCash: '每次金额 {value}',
    qtyFixed: '每次数量 {value}',
  },
}
