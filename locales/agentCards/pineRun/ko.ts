/**
 * Korean run buttons and backtest settings; cash and quantity are named because {value} alone
 * would not tell them apart.
 */
export default {
  applyRun: '실행',
  applyBacktest: '백테스트',
  applyEditor: '스튜디오에서 실행',
  params: {
    capital: '초기 자금 {value}',
    commissionNone: '수수료 없음',
    commissionPercent: '수수료 {value}%',
    commissionCash: '수수료 {value}',
    qtyPercent: '주문당 자산의 {value}%',
    qtyCash: '주문당 금액 {value}',
    qtyFixed: '주문당 수량 {value}',
  },
}
