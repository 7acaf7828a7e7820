/*
 * Reads a page of bars from the market and lays the matching corrections from the faults over it.
 * A corrected bar carries a flag, from which its wire state is later derived, and a page can also
 * be turned into columns.
 */
import { isOfSeries, type SeriesName } from '#local-services/data/faults/Fault.ts'
import type { Sources } from '#local-services/data/Sources.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import type { BarQuery } from '#local-services/market/readings/readBars.ts'
import { toBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { CandleFactState } from '#packages/core/bars/Candle.ts'

/** An instrument may have several identifiers; answers echo the one that was asked for. */
export interface Series extends SeriesName {
  instrument: Instrument
}

export interface ServedBar extends MarketBar {
  isCorrected?: boolean
}

/** HTTP, the stream and the analyses all read here, so that they agree on corrected bars too. */
export function readSeries(
  { market, faults }: Sources,
  series: Series,
  query: Omit<BarQuery, 'interval'>,
): { bars: ServedBar[]; hasMore: boolean } {
  const page = market.bars(series.instrument, { ...query, interval: series.interval })
  let bars: ServedBar[] = page.bars
  // A forming bar is left alone even if its start matches. Two corrections of one bar apply in
  // turn, so its revision rises by 2.
  for (const { startMs, prices } of faults.all('correctedBar', isOfSeries(series))) {
    bars = bars.map((bar) => (bar.isFinal && bar.startMs === startMs ? corrected({ ...bar, ...prices }) : bar))
  }
  return { bars, hasMore: page.hasMore }
}

export function stateOf({ isFinal, isCorrected }: ServedBar): CandleFactState {
  // A corrected bar is also final, so this test has to come first.
  if (isCorrected) return 'corrected'
  return isFinal ? 'final' : 'forming'
}

export function toColumns(bars: readonly ServedBar[]): BarColumns {
  return toBarColumns(
    bars.map(({ startMs, open, high, low, close, volume }) => ({ time: startMs, open, high, low, close, volume })),
  )
}

/**
 * The new prices may lie outside the old range, so high and low are taken again from all four.
 * With open 10, high 12, low 9 and a close corrected to 13, the high becomes 13 and the low stays
 * 9.
 */
function corrected(bar: MarketBar): ServedBar {
  const prices = [bar.open, bar.high, bar.low, bar.close]
  return { ...bar, high: Math.max(...prices), low: Math.min(...prices), revision: bar.revision + 1, isCorrected: true }
}
