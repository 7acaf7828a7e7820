/**
 * The direction by which candles, volume and the legend colour a bar. One that closes at its open goes by the close
 * before it: a day locked at its lower limit has no body, and has fallen all the same.
 */
export function isBullishBar(open: number, close: number, prevClose = NaN): boolean {
  return close === open ? !(close < prevClose) : close > open
}
