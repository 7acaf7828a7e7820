import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

const FNV_OFFSET = 0x811c9dc5
const FNV_PRIME = 0x01000193
const MIX_SEED = 0x9e3779b9
const MIX_FACTOR = 0x85ebca6b
const MIX_SHIFT = 13

/** The high word of the one NaN that is hashed. Processors make several, and all of them mean "empty". */
const EMPTY_HIGH_WORD = 0x7ff80000

/** One bar, as numbers and as their 32-bit halves: low word first on every platform that we run on. */
const fields = new Float64Array(6)
const words = new Int32Array(fields.buffer)

/** The two hashes after the first `count` bars. */
export interface SignatureProgress {
  count: number
  fnv: number
  mix: number
}

export function beginSignature(): SignatureProgress {
  return { count: 0, fnv: FNV_OFFSET | 0, mix: MIX_SEED | 0 }
}

/**
 * Identifies the content of a bar series, as "count:hash:hash"; every indicator cache judges freshness by it.
 * It reads every bar, so a caller with several requests for the same bars computes it once and passes it along.
 *
 * A caller whose series changes only at its end passes the same `closedBars` each time. The hash then goes on from the
 * bar that was the last one before, and gives the same signature.
 */
export function computeCandleSignature(bars: BarColumns, closedBars = beginSignature()): string {
  const { length } = bars
  if (length === 0) return 'empty'
  Object.assign(closedBars, hashUntil(bars, closedBars, length - 1))
  const { fnv, mix } = hashUntil(bars, closedBars, length)
  return `${length}:${toHex(fnv)}:${toHex(mix)}`
}

function hashUntil(bars: BarColumns, from: SignatureProgress, count: number): SignatureProgress {
  const { time, open, high, low, close, volume } = bars
  let { fnv, mix } = from
  for (let i = from.count; i < count; i++) {
    fields[0] = time[i]!
    fields[1] = open[i]!
    fields[2] = high[i]!
    fields[3] = low[i]!
    fields[4] = close[i]!
    fields[5] = volume[i]!
    for (let field = 0; field < 6; field++) {
      const isEmpty = Number.isNaN(fields[field])
      const lowWord = isEmpty ? 0 : words[2 * field]!
      const highWord = isEmpty ? EMPTY_HIGH_WORD : words[2 * field + 1]!
      fnv = fnvStep(fnvStep(fnv, lowWord), highWord)
      mix = mixStep(mixStep(mix, lowWord), highWord)
    }
  }
  return { count, fnv, mix }
}

function fnvStep(hash: number, word: number): number {
  return Math.imul(hash ^ word, FNV_PRIME)
}

function mixStep(hash: number, word: number): number {
  const product = Math.imul(hash ^ word, MIX_FACTOR)
  return product ^ (product >>> MIX_SHIFT)
}

function toHex(hash: number): string {
  return (hash >>> 0).toString(16).padStart(8, '0')
}
