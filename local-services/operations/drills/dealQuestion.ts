import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { statusOn, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { getEdition } from '#packages/core/markets/edition.ts'
import { boardOfCode } from '#packages/core/markets/priceLimits.ts'
import { periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import type { Adjustment } from '#packages/core/wire/bars.ts'
import type { DrillBoard, DrillReview } from '#packages/core/wire/drills.ts'
import { FUTURE_DAYS, type StoredQuestion } from './Question.ts'

/** Trading days before the question, so that there is something to read the chart by. */
const MIN_HISTORY_DAYS = 120
/** How many of them the session's own bars hold, at least; the longer views bring the others. */
const SHOWN_DAYS = 20
const MAX_HISTORY_DAYS = 3000
const DAYS_PER_TURN = 250
const MIN_DAILY_TURNOVER = 10_000_000
const MAX_ATTEMPTS = 20
const MAX_QUESTION_NO = 9999
/** Special treatment, or about to be delisted. */
const UNUSUAL_NAME = /^\*?ST|退/i

/** Returns a whole number from 0 up to the limit, which it leaves out. */
export type Draw = (limit: number) => number

interface Wish {
  board: DrillBoard
  days: number
  nowMs: number
  adjustment: Adjustment
}

/**
 * Draws an instrument and a stretch of its closed history, and pauses after each that was not fit. Returns undefined when
 * none was.
 */
export function* dealQuestion(
  market: SimulatedMarket,
  { board, days, nowMs, adjustment }: Wish,
  draw: Draw,
): Generator<undefined, StoredQuestion | undefined> {
  const candidates = candidatesOf(market.catalogueAt(nowMs), board)
  for (let attempt = 0; attempt < MAX_ATTEMPTS && candidates.length > 0; attempt++) {
    yield
    const [instrument] = candidates.splice(draw(candidates.length), 1)
    const closed = yield* closedDays(market, instrument!, nowMs)
    const highest = closed.length - 1 - days - FUTURE_DAYS
    if (highest < MIN_HISTORY_DAYS) continue
    const anchor = MIN_HISTORY_DAYS + draw(highest + 1 - MIN_HISTORY_DAYS)
    const turnovers = closed.slice(anchor - SHOWN_DAYS + 1, anchor + 1).map(({ turnover }) => turnover)
    if (turnovers.reduce((sum, turnover) => sum + turnover, 0) < MIN_DAILY_TURNOVER * turnovers.length) continue
    const { schedule, instrumentId } = instrument!
    const dayAt = (index: number) => schedule.dayOfDailyBar(closed[index]!.startMs)
    // A price that rests at its limit may be locked, and then nobody could begin to trade.
    const { limits } = market.day(instrument!, dayAt(anchor), nowMs) ?? {}
    if (limits && [limits.up, limits.down].includes(closed[anchor]!.close)) continue
    return {
      instrumentId,
      symbol: symbolOf(instrument!),
      // A weekly bar would be cut if the bars began in the middle of a week.
      firstDay: periodStartDay(dayAt(anchor - SHOWN_DAYS), '1w'),
      anchorDay: dayAt(anchor),
      lastDay: dayAt(anchor + days),
      adjustment,
      dealtAtMs: nowMs,
    }
  }
  return undefined
}

/** The number by which players know a question while its instrument is secret. */
export function drawQuestionNo(draw: Draw): number {
  return 1 + draw(MAX_QUESTION_NO)
}

/** Pauses now and then, because working out ten years of days takes up to a tenth of a second. */
function* closedDays(
  market: SimulatedMarket,
  instrument: Instrument,
  nowMs: number,
): Generator<undefined, MarketBar[]> {
  const days: MarketBar[] = []
  for (let hasMore = true; hasMore && days.length < MAX_HISTORY_DAYS;) {
    const beforeMs = days[0]?.startMs ?? Infinity
    const page = market.bars(instrument, { interval: '1d', nowMs, limit: DAYS_PER_TURN, beforeMs })
    days.unshift(...page.bars.filter(({ isFinal }) => isFinal))
    hasMore = page.hasMore && page.bars.length > 0
    yield
  }
  return days
}

/** How an instrument is called once it may be known. */
export function symbolOf({ market, names, displaySymbol }: Instrument): DrillReview['symbol'] {
  return { name: getEdition() === 'cn' ? names.zh : names.en, code: displaySymbol, market }
}

function candidatesOf(catalogue: Catalogue, board: DrillBoard): Instrument[] {
  const markets = getEdition() === 'cn' ? ['SH', 'SZ'] : ['US']
  return catalogue.instruments.filter((instrument) => {
    const { type, market, names, displaySymbol } = instrument
    if (type !== 'stock' || !markets.includes(market) || statusOn(instrument, catalogue.day) !== 'active') return false
    if (UNUSUAL_NAME.test(names.zh.replace(/\s/g, ''))) return false
    return board === 'all' || market === 'US' || boardOfCode(displaySymbol) === board
  })
}
