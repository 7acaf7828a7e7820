/**
 * Korean labels for one round's facts, with both returns named as rates.
 */
export default {
  round: '라운드 {n}',
  side: '방향',
  entryPrice: '진입',
  exitPrice: '청산',
  size: '비중',
  tradeReturn: '거래 수익률',
  accountReturn: '계좌 수익률',
  holdingBars: '보유 봉 수',
}
