/**
 * Japanese trade words; yi counts hundred millions, so + and 3.2 read "+3.2億".
 */
export default {
  buy: '買い',
  sell: '売り',
  cashDividend: '現金配当',
  money: {
    yi: '{sign}{value}億',
  },
}
