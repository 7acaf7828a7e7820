import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import { ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { ChosenSeries } from '#local-services/operations/agent/tools/chosenSeries.ts'

/** About as many bars as a chart has loaded at first, since an analysis of more finds other things. */
export const ANALYSED_BARS = 500

/** The newest closed bars of a series. */
export function closedBars(
  { instrument, interval, adjustment }: ChosenSeries,
  { markets }: Reading,
  { count, atLeast }: { count: number; atLeast: number },
): MarketBar[] {
  // One more than needed, because the newest may be forming.
  const bars = markets.newestBars(instrument, interval, count + 1, adjustment).filter((bar) => markets.isClosed(bar))
  if (bars.length < atLeast) throw new ToolRefusal('no_bars', 'The instrument has too few bars on this timeframe.')
  return bars.slice(-count)
}
