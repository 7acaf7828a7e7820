/*
 * Hashes a series with 32-bit FNV-1a and puts the bar count and the first and last time in front.
 */
import { COLUMN_NAMES, type BarColumns } from '#packages/core/bars/BarColumns.ts'

const FNV_OFFSET_BASIS = 2166136261
const FNV_PRIME = 16777619

/** A short text that changes when any value of any bar does. */
export function candleSeriesFingerprint(bars: BarColumns): string {
  if (bars.length === 0) return 'empty'
  let hash = FNV_OFFSET_BASIS
  for (let bar = 0; bar < bars.length; bar++) {
    for (const name of COLUMN_NAMES) {
      const value = bars[name][bar]!
      // The separator keeps 1, 23 apart from 12, 3.
      const text = `${Number.isNaN(value) ? '_' : value}|`
      for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), FNV_PRIME)
    }
  }
  // `>>> 0` makes the signed hash unsigned, so no minus sign appears.
  return [bars.length, bars.time[0], bars.time.at(-1), (hash >>> 0).toString(16)].join(':')
}
