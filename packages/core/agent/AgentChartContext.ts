import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import { isWhole } from '#packages/core/wire/contract.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'

export const ADJUSTMENTS = ['raw', 'qfq', 'hfq'] as const

export interface BarRange {
  fromMs: number
  toMs: number
}

/** The chart that a question is about, as it stood when the question was asked. */
export interface AgentChartContext {
  /** "chart-" and the chart's index, 0 to 9. */
  chartId: string
  instrumentId: string
  interval: string
  adjustment: (typeof ADJUSTMENTS)[number]
  visibleFromMs: number
  visibleToMs: number
  /** Bars that the user has chosen. They lie within the visible range. */
  selectedRange?: BarRange
  /** While the chart replays history: the end of what it has shown. The agent may know nothing later. */
  replayCutoffMs?: number
}

const CHART_ID = /^chart-\d$/
const INSTRUMENT_ID = /^[a-z0-9][a-z0-9._:/-]{2,190}$/
const INTERVAL = /^[a-zA-Z0-9][a-zA-Z0-9_-]{0,15}$/

export function isAgentInterval(interval: unknown): interval is string {
  return matches(interval, INTERVAL)
}

export function isAgentChartContext(value: unknown): value is AgentChartContext {
  if (!isPlainRecord(value)) return false
  const { chartId, instrumentId, interval, adjustment, visibleFromMs, visibleToMs, selectedRange, replayCutoffMs } =
    value
  return (
    matches(chartId, CHART_ID) &&
    matches(instrumentId, INSTRUMENT_ID) &&
    isAgentInterval(interval) &&
    isOneOf(adjustment, ADJUSTMENTS) &&
    isBarRange({ fromMs: visibleFromMs, toMs: visibleToMs }) &&
    (selectedRange === undefined ||
      (isBarRange(selectedRange) &&
        selectedRange.fromMs >= (visibleFromMs as number) &&
        selectedRange.toMs <= (visibleToMs as number))) &&
    (replayCutoffMs === undefined || isWhole(replayCutoffMs, 1))
  )
}

export function isBarRange(value: unknown): value is BarRange {
  if (!isPlainRecord(value)) return false
  const { fromMs, toMs } = value
  return isWhole(fromMs, 1) && isWhole(toMs, fromMs + 1)
}

/**
 * Page and service compute the same hash of a context. An action names it, so that it is refused once the chart has
 * moved on. Each field has its fixed place in the hashed text; a field that the type doesn't name takes no part.
 */
export function hashAgentContext(context: AgentChartContext): string {
  const { chartId, instrumentId, interval, adjustment, visibleFromMs, visibleToMs, selectedRange } = context
  return sha256Hex(
    JSON.stringify({
      chartId,
      instrumentId,
      interval,
      adjustment,
      visibleFromMs,
      visibleToMs,
      selectedRange: selectedRange && { fromMs: selectedRange.fromMs, toMs: selectedRange.toMs },
      replayCutoffMs: context.replayCutoffMs,
    }),
  )
}

function matches(value: unknown, pattern: RegExp): boolean {
  return typeof value === 'string' && pattern.test(value)
}
