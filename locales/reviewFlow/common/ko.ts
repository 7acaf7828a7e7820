/**
 * Korean trade words; yi counts hundred millions, so + and 3.2 read "+3.2억".
 */
export default {
  buy: '매수',
  sell: '매도',
  cashDividend: '현금 배당',
  money: {
    yi: '{sign}{value}억',
  },
}
