/**
 * Japanese intraday value labels; average is worded as a simple, unweighted mean.
 */
export default {
  price: '価格',
  average: '単純平均',
  volume: '出来高',
  changeLabel: '騰落率',
}
