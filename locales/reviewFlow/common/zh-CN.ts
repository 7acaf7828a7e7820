/**
 * Simplified Chinese trade words; yi counts hundred millions, so + and 3.2 read "+3.2亿".
 */
export default {
  buy: '买入',
  sell: '卖出',
  cashDividend: '现金分红',
  money: {
    yi: '{sign}{value}亿',
  },
}
