import { z } from 'zod'
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { isAdjustable } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { AnswerChartData } from '#packages/core/agent/blocks/answerData.ts'
import { instrumentOfId } from '#packages/core/instruments/instrumentOfId.ts'
import { resolveBarDisplayTime } from '#packages/core/markets/bar-grid/resolveBarDisplayTime.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { isBarInterval, type BarInterval } from '#packages/core/wire/bars.ts'
import { ToolRefusal, type Reading } from './AgentTool.ts'
import type { MarketMoment } from './MarketMoment.ts'

/** The bars that a tool reads. */
export interface ChosenSeries {
  instrument: Instrument
  interval: BarInterval
  adjustment: AgentChartContext['adjustment']
}

/** What tells the dates of bars. */
interface DatedSeries extends Pick<ChosenSeries, 'instrument'> {
  interval: string
}

/** How a model says which instrument and timeframe a tool shall read. `chooseSeries` takes them. */
export const instrumentIdArg = z.string().max(191).optional().describe("An instrument's id. Without it: the chart's.")
export const intervalArg = z
  .string()
  .max(16)
  .optional()
  .describe("A timeframe, such as 15m, 1h, 1d or 1w. Without it: the chart's.")

/** What a tool was asked for, else what the chart shows. A timeframe that has no bars of its own becomes the daily one. */
export function chooseSeries(
  wanted: { instrumentId?: string | undefined; interval?: string | undefined },
  { request: { context }, markets }: Reading,
): ChosenSeries {
  const id = wanted.instrumentId ?? context?.instrumentId
  const instrument = id === undefined ? undefined : markets.catalogue.find(id)
  if (!instrument) throw new ToolRefusal('unknown_instrument')
  if (wanted.interval !== undefined && !isBarInterval(wanted.interval)) throw new ToolRefusal('unsupported_timeframe')
  const onChart = context && markets.catalogue.find(context.instrumentId) === instrument ? context : undefined
  const interval = wanted.interval ?? onChart?.interval
  return {
    instrument,
    interval: isBarInterval(interval) ? interval : '1d',
    adjustment: onChart?.adjustment ?? (isAdjustable(instrument) ? 'qfq' : 'raw'),
  }
}

export function isDailyOrLonger(interval: string): boolean {
  return getMinutes(interval) >= MINUTES_PER_DAY
}

/** The date by which the chart names a bar: 2026-03-05. */
export function dateOfBar(
  { instrument: { schedule }, interval }: DatedSeries,
  { startMs }: Pick<MarketBar, 'startMs'>,
): string {
  const day = isDailyOrLonger(interval) ? schedule.dayOfDailyBar(startMs) : zonedDay(startMs, schedule.profile.timezone)
  return dateKeyOfDay(day)
}

/** As the chart names a bar: its date, and for a shorter one its time by the clock of its market: 2026-03-05 10:45. */
export function timeOfBar(series: DatedSeries, bar: Pick<MarketBar, 'startMs'>): string {
  if (isDailyOrLonger(series.interval)) return dateOfBar(series, bar)
  const stock = instrumentOfId(series.instrument.instrumentId)
  return formatDateTimeInZone(resolveBarDisplayTime(bar.startMs, stock, series.interval), marketTimeZone(stock))
}

/** What lets the page name the bars of a chart's axis by itself, in short words too. */
export function barAxisOf(series: DatedSeries, startsMs: readonly number[]): AnswerChartData['x'] {
  const { instrument, interval } = series
  if (isDailyOrLonger(interval))
    return { kind: 'date', values: startsMs.map((startMs) => dateOfBar(series, { startMs })) }
  return { kind: 'time', values: [...startsMs], instrumentId: instrument.instrumentId, period: interval }
}

/** The last day of a bar. One of a week or longer bears the date of its first day. */
export function closingDateOf(series: DatedSeries, bar: Pick<MarketBar, 'startMs' | 'endMs'>): string {
  const isLonger = getMinutes(series.interval) > MINUTES_PER_DAY
  return isLonger ? dateKeyOfDay(series.instrument.schedule.tradingDayOf(bar.endMs - 1)) : dateOfBar(series, bar)
}

/** The end of the bar, or of what it holds by now when that end still lies ahead. */
export function lastTradedUntil(
  markets: MarketMoment,
  { schedule }: Instrument,
  interval: string,
  bar: MarketBar,
): number {
  if (markets.isClosed(bar)) return bar.endMs
  if (!isDailyOrLonger(interval)) return markets.endMs
  return schedule.windowsOf(schedule.lastOpenedDay(markets.endMs)).at(-1)!.endMs
}
