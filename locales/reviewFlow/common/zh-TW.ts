/**
 * Traditional Chinese trade words; yi counts hundred millions, so + and 3.2 read "+3.2億".
 */
export default {
  buy: '買進',
  sell: '賣出',
  cashDividend: '現金股利',
  money: {
    yi: '{sign}{value}億',
  },
}
