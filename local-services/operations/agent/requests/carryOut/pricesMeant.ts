// "Yesterday's high", "the support": prices that an action names and that have to be looked up.
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { openingAhead } from '#local-services/operations/agent/answerer/instrument/instrumentState.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import { QuestionDetails } from '#local-services/operations/agent/answerer/QuestionDetails.ts'
import { addReport } from '#local-services/operations/agent/answerer/instrument/reportTopics.ts'
import { takeBars, tellBars } from '#local-services/operations/agent/answerer/instrument/tellBars.ts'
import { tellMove, tellPrices } from '#local-services/operations/agent/answerer/instrument/tellSummary.ts'
import { quotedPrice } from '#local-services/operations/agent/wording/figures.ts'
import type { Adjustment } from '#packages/core/wire/bars.ts'
import { chartBars } from './chartDays.ts'
import type { Move, PriceMeant } from '#local-services/operations/agent/requests/RequestedAction.ts'

/** No price goes so far. "The 0.618" is a level of something else. */
const FARTHEST = 1000
/** When nothing else tells that it is a price: "Wake me up at 7" names the hour. */
const FARTHEST_ALONE = 20

export function isNoPriceOf(
  { reading }: Answering,
  instrument: Instrument,
  price: number,
  { isAlone = true } = {},
): boolean {
  const ratio = price / reading.markets.quoteIn(instrument, 'qfq').last
  return Math.max(ratio, 1 / ratio) > (isAlone ? FARTHEST_ALONE : FARTHEST)
}

interface FoundPrice {
  price: number
  /** In which terms it is: those of the chart, or as the instrument is traded. */
  adjustment: Adjustment
}

/** Returns undefined when the answer has said why nobody can tell. What the price rests on is told with it. */
export async function findPrice(
  answering: Answering,
  meant: PriceMeant,
  instrument: Instrument,
): Promise<FoundPrice | undefined> {
  if (typeof meant === 'number') return { price: meant, adjustment: 'qfq' }
  const { markets, request } = answering.reading
  const adjustment = request.context?.adjustment ?? 'qfq'
  if (meant === 'latest' || 'percent' in meant) {
    if (openingAhead(instrument, markets) !== undefined) return unknown(answering, instrument)
    const { last } = markets.quoteIn(instrument, adjustment)
    const percent = meant === 'latest' ? 0 : meant.percent
    return { price: quotedPrice(instrument, last * (1 + percent / 100)), adjustment }
  }
  if ('level' in meant) {
    const found = await addReport(answering, instrument.instrumentId)
    const price = found?.report[meant.level]
    return found && price !== undefined
      ? { price: quotedPrice(instrument, price), adjustment: found.series.adjustment }
      : unknown(answering, instrument)
  }
  const price = await priceOfBars(answering, meant)
  return price === undefined ? undefined : { price, adjustment }
}

/** Of days, the figures are told as well. Without them, it is an extreme of the bars in view. */
async function priceOfBars(
  answering: Answering,
  { of, days }: Extract<PriceMeant, { of: unknown }>,
): Promise<number | undefined> {
  if (days !== undefined) {
    answering.details = new QuestionDetails(days, answering.reading.markets)
    answering.startParagraph()
    const summary = await tellBars(answering, takeBars(answering, undefined), [tellMove, tellPrices])
    return summary?.[of]
  }
  const bars = await barsInView(answering)
  const prices = bars.map((bar) => bar[of])
  return of === 'high' ? Math.max(...prices) : of === 'low' ? Math.min(...prices) : prices.at(of === 'open' ? 0 : -1)
}

/** From where something is now. */
export function movedTo(to: Move, from: number): number {
  if (typeof to === 'number') return to
  return 'by' in to ? from + to.by : from * (1 + to.percent / 100)
}

/** Tells the user if the chart shows none. */
export async function barsInView(answering: Answering) {
  const { visibleFromMs: fromMs, visibleToMs: toMs } = answering.reading.request.context!
  const { bars } = await chartBars(answering, { fromMs, toMs })
  if (bars.length === 0) tellUnreadable(answering, answering.instrument())
  return bars
}

function unknown(answering: Answering, instrument: Instrument): undefined {
  tellUnreadable(answering, instrument)
}
