import { buildColumn } from '#chart/indicators/math/columns.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'

/**
 * A band trails `rsi` on either side at `distance`; the line is the lower one in an up trend, else the upper one.
 * `start.band` is the value of both until there is a distance.
 */
export function qqeTrendLine(rsi: Column, distance: Column, start: { band: number; isRising: boolean }): Column {
  const long = new Float64Array(rsi.length).fill(start.band)
  const short = long.slice()
  let { isRising } = start
  return buildColumn(rsi.length, (i) => {
    const now = rsi[i]!
    if (Number.isNaN(now)) return NaN
    if (!Number.isNaN(distance[i])) {
      const before = rsi[i - 1]!
      const newLong = now - distance[i]!
      const newShort = now + distance[i]!
      long[i] = Math.min(before, now) > long[i - 1]! ? Math.max(long[i - 1]!, newLong) : newLong
      short[i] = Math.max(before, now) < short[i - 1]! ? Math.min(short[i - 1]!, newShort) : newShort
      if (crosses(rsi, short, i)) isRising = true
      else if (crosses(rsi, long, i)) isRising = false
    }
    return isRising ? long[i]! : short[i]!
  })
}

/** In either direction, against the band of the bar before. Touching is no cross. */
function crosses(rsi: Column, band: Column, index: number): boolean {
  return (rsi[index - 1]! - band[index - 2]!) * (rsi[index]! - band[index - 1]!) < 0
}
