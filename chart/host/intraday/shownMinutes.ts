import type { BarRange } from '#packages/core/agent/AgentChartContext.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { IntradayState } from './IntradayFeed.ts'

/**
 * What each chart's intraday view shows, by chart id. The view reads minutes of its own, so the chart's session has no
 * bars that could tell it.
 */
export const shownMinutes = new Map<string, BarRange | 'loading' | 'none'>()
onStartFresh(() => shownMinutes.clear())

export function minutesIn(state: IntradayState | undefined): BarRange | 'loading' | 'none' {
  if (!state) return 'loading'
  const bars = state.ok ? state.picture.bars : []
  // Mainland minutes are named by their end.
  return bars.length > 0 ? { fromMs: bars[0]!.time - MINUTE_MS, toMs: bars.at(-1)!.time } : 'none'
}
