import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { parsePineTimeframe, type PineTimeframeInfo } from '#pine/engine/pineTimeframe.ts'

/** The chart's timeframe as a script sees it. */
export interface ScriptTimeframe {
  /** The canonical Pine period, such as "60", "D" or "3M". A text that is no timeframe stays as it was given. */
  readonly period: string
  /** What `timeframe.period` shows: from version 6 on, "1D" rather than "D". */
  readonly periodText: string
  readonly multiplier: number
  readonly unit: PineTimeframeInfo['unit']
  readonly isIntraday: boolean
}

/** The least distance between two bars that is taken for the period. Longest first. */
const GUESSED_PERIODS = [
  { period: 'M', fromMinutes: 20 * 1440 },
  { period: 'W', fromMinutes: 5 * 1440 },
  { period: 'D', fromMinutes: 18 * 60 },
]

/** Without a timeframe, the distance between the first two bars decides. */
export function describeScriptTimeframe(
  timeframe: string | undefined,
  bars: BarColumns,
  version: number,
): ScriptTimeframe {
  const text = timeframe || guessPeriod(bars)
  const parsed = parsePineTimeframe(text)
  const { period = text, multiplier = Number(/^\s*\d+/.exec(text)?.[0]) || 1, unit = 'minutes' } = parsed ?? {}
  const periodText = version >= 6 && /^[DWMS]$/i.test(period) ? `1${period}` : period
  return { period, periodText, multiplier, unit, isIntraday: unit === 'seconds' || unit === 'minutes' }
}

function guessPeriod({ length, time }: BarColumns): string {
  if (length < 2) return 'D'
  const minutes = (time[1]! - time[0]!) / MINUTE_MS
  return GUESSED_PERIODS.find(({ fromMinutes }) => minutes >= fromMinutes)?.period ?? String(Math.round(minutes))
}
