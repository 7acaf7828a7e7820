/**
 * Japanese run buttons and backtest settings; percent, cash and fixed order sizes need distinct
 * wording around {value}.
 */
export default {
  applyRun: '実行',
  applyBacktest: 'バックテスト',
  applyEditor: 'スタジオで実行',
  params: {
    capital: '初期資金 {value}',
    commissionNone: '手数料なし',
    commissionPercent: '手数料 {value}%',
    commissionCash: '手数料 {value}',
    qtyPercent: '1回あたり資産の{value}%',
    qtyCash: '1回あたり{value}',
    qtyFixed: '1回あたり数量{value}',
  },
}
