/**
 * English trade words; yi counts hundred millions, so + and 3.2 read "+3.2 × 100M".
 */
export default {
  buy: 'Buy',
  sell: 'Sell',
  cashDividend: 'Cash dividend',
  money: {
    yi: '{sign}{value} × 100M',
  },
}
