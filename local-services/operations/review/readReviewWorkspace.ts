/*
 * Gives the agent one day of the user's review together with the open holdings and what they have
 * earned. The time comes from the MarketMoment and not from the clock, and it bounds which day,
 * positions and prices are read. One pass over the stored holdings builds the list of positions
 * and, as a side effect, collects their earnings, which are summed by currency once the pass is
 * over. The review's date and the date of the earnings can differ, since earnings follow the
 * latest quote.
 */
import { z } from 'zod'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import { defineTool } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { MarketMoment } from '#local-services/operations/agent/tools/MarketMoment.ts'
import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { decimalProduct, decimalSum } from '#packages/core/math/Decimal.ts'
import { holdingCurrency, marketDateOf, type Holding } from '#packages/core/review/ledger/Holding.ts'
import { holdingOnDay, positionOnDay } from '#packages/core/review/ledger/holdingOnDay.ts'
import { tellPlanStocks } from '#packages/core/review/planStocks.ts'
import { activeWatchItems } from '#packages/core/review/records/watchItems.ts'
import { REVIEW_MARKETS, REVIEW_MARKET_TABLE, type ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { StoredDays } from './StoredDays.ts'
import { StoredLedger } from './StoredLedger.ts'

/**
 * Cuts the lists of holdings and of day profits. The counts and sums are taken from the whole.
 */
const MAX_HOLDINGS = 100
/**
 * Object.keys gives a plain string array, while z.enum wants its choices typed as a list with at
 * least one member.
 */
const MARKETS = Object.keys(REVIEW_MARKET_TABLE) as [ReviewMarket, ...ReviewMarket[]]

const args = z.object({
  date: z.iso.date().optional().describe('The day of the review. The latest one unless given.'),
  market: z.enum(MARKETS).optional(),
})

/** The documents that the review itself shows. */
export const readReviewWorkspace = defineTool({
  purpose: "The user's own daily review of one day: notes, watch items and plan, and the holdings that are open.",
  args,
  gives: undefined,
  hasOthersWords: false,
  async run({ date, market = REVIEW_MARKETS[0]! }: z.output<typeof args>, { docs, markets, turns }) {
    const nowMs = markets.read((_market, timeMs) => timeMs)
    // The stores take a clock, and this one stands still, so everything in one answer belongs to
    // the same moment.
    const now = () => nowMs
    // A trading day of the chosen market, not a calendar date, so on a day without trading it lies
    // in the past.
    const today = latestBegunTradeDate(nowMs, market)
    const days = new StoredDays(docs, now)
    // A question from a replay must learn nothing of later days.
    const dates = days.dates(market)
    // Relies on the dates being in ascending order. With reviews of 2026-03-03 and 2026-03-06 and
    // a today of 2026-03-04, this gives 2026-03-03. Without any review up to today, it is today
    // itself.
    const latest = dates.findLast((day) => day <= today) ?? today
    // A date after today isn't refused but answered with the latest review, and the answer's own
    // date tells the agent so.
    const shownDate = date && date <= today ? date : latest
    const day = days.read({ market, date: shownDate })
    const { notes = {}, workflow, holdingReviews = [], session } = day
    const earned: Earned[] = []
    const held = await turns.map(new StoredLedger(docs, now).holdings(), (holding) => {
      const { id, symbol, name, accountName, thesis, status, deletedAt } = holding
      if (deletedAt) return undefined
      // Must come before the quantity is tested, since a holding sold out on the day is no longer
      // open but still has a profit of that day.
      earned.push(...earnedBy(holding, markets))
      // Each holding has its own market's date, which may differ from that of the review's market.
      // Without a date asked for, positions are those of the moment, even when the review shown is
      // older.
      const heldOn = date && date < marketDateOf(nowMs, holding.market) ? date : marketDateOf(nowMs, holding.market)
      const { quantity, avgCost, cycleStart, realizedPnl, dividends } = positionOnDay(holding, heldOn)
      if (quantity <= 0) return undefined
      // The empty object lets a holding without a review keep its place, with decision and
      // conclusion undefined.
      const { decision, conclusion } = holdingReviews.find(({ holdingId }) => holdingId === id) ?? {}
      const figures = { quantity, avgCost, heldSince: cycleStart, realizedPnl, dividends }
      const own = { symbol, name, accountName, currency: holdingCurrency(holding), ...figures }
      return { ...own, thesis, decision, conclusion, isHidden: status === 'hidden' }
    })
    const all = held.filter((holding) => holding !== undefined).toReversed()
    // Takes the flag off what is shown. The hidden count below is the difference in length between
    // the two lists.
    const newestFirst = all.flatMap(({ isHidden, ...holding }) => (isHidden ? [] : [holding]))
    return {
      data: {
        date: shownDate,
        market,
        isBegun: dates.includes(shownDate),
        isCompleted: session?.status === 'completed',
        notes: Object.fromEntries(Object.entries(notes).filter(([, text]) => text)),
        marketBias: workflow?.marketBias ?? null,
        positionPct: workflow?.positionPct ?? null,
        plan: tellPlanStocks(day),
        memo: workflow?.battleMemo ?? null,
        watchItems: activeWatchItems(workflow?.watchItems ?? []),
        holdings: newestFirst.slice(0, MAX_HOLDINGS),
        holdingCount: newestFirst.length,
        hiddenCount: all.length - newestFirst.length,
        dayProfits: earned.flatMap(({ isHidden, ofDay }) => (ofDay && !isHidden ? [ofDay] : [])).slice(0, MAX_HOLDINGS),
        // The sums count all that is held, with what the user has hidden, and the first also what was sold on the day.
        // Beside each stands how many holdings it lacks, since nobody knows what they have earned on the day.
        daySums: sumDays(earned),
        heldSums: sumUp(earned.map(({ ofHolding }) => ofHolding)),
      },
    }
  },
})

interface Sum {
  currency: string
  profit: number
}

interface HeldSum extends Sum {
  marketValue: number
}

interface Earned {
  isHidden: boolean
  currency: string
  /** The last trading day. Markets with another currency may have traded on another one. */
  date: string
  /** See `holdingOnDay`. */
  isDayUnknown: boolean
  /** By the last trading day. Undefined when that isn't known. */
  ofDay: (Sum & { date: string } & Pick<Holding, 'symbol' | 'name' | 'accountName'>) | undefined
  /** By what is held now, since it was bought. */
  ofHolding: HeldSum | undefined
}

/** None without a price in the holding's own currency. */
function earnedBy(holding: Holding, markets: MarketMoment): Earned[] {
  // Gives a list of one or none, so that the caller can spread it without a test.
  const { symbol, name, accountName, status } = holding
  const instrument = markets.catalogue.findBySymbol(symbol)
  const currency = holdingCurrency(holding)
  // Profits are summed by the holding's currency, so a price in another one would falsify the sum.
  if (!instrument || instrument.currency !== currency) return []
  const { last, previousClose, asOfMs } = markets.read((market, nowMs) => market.quote(instrument, nowMs))
  // The day is that of the quote and not of the moment asked about, so before trading begins it
  // can still be the previous one.
  const date = marketDateOf(asOfMs, holding.market)
  const isBefore = ({ startMs }: MarketBar) => dateKeyOfDay(instrument.schedule.dayOfDailyBar(startMs)) < date
  const {
    position,
    profit,
    isUnknown: isDayUnknown,
  } = holdingOnDay(holding, date, {
    price: last,
    previousClose,
    // Two bars are enough: if the newest is of the day itself, the one before it is taken,
    // otherwise the newest. As a function, it costs nothing unless holdingOnDay calls it.
    rawCloseBefore: () => markets.newestBars(instrument, '1d', 2).findLast(isBefore)?.close,
  })
  const { quantity, costBasis } = position
  // Compared with null because a profit of 0 is known and must be kept.
  const ofDay = profit !== null ? { symbol, name, accountName, currency, date, profit } : undefined
  const marketValue = decimalProduct(quantity, last)
  // With 100 held at a cost of 1000 and a last price of 12, the value is 1200 and the profit 200.
  // A holding sold out has no such part, though it may have one of the day.
  const ofHolding = quantity > 0 ? { currency, marketValue, profit: decimalSum(marketValue, -costBasis) } : undefined
  return [{ isHidden: status === 'hidden', currency, date, isDayUnknown, ofDay, ofHolding }]
}

/** For each currency and day. The profit is null where it isn't known of any holding. */
function sumDays(earned: readonly Earned[]) {
  const days = new Map<string, { currency: string; date: string; profit: number | null; unknownCount: number }>()
  for (const { currency, date, isDayUnknown, ofDay } of earned) {
    // Without a profit, a holding counts as lacking only if its day is unknown. Otherwise it had
    // no part in the day and is left out.
    if (!ofDay && !isDayUnknown) continue
    const day = days.get(`${currency} ${date}`) ?? { currency, date, profit: null, unknownCount: 0 }
    // Starting from null keeps "unknown" apart from 0. A profit of 50 and one unknown holding give
    // 50 with a count of 1, and unknown ones alone leave null.
    if (ofDay) day.profit = decimalSum(day.profit ?? 0, ofDay.profit)
    else day.unknownCount++
    days.set(`${currency} ${date}`, day)
  }
  return [...days.values()]
}

function sumUp(parts: readonly (HeldSum | undefined)[]): HeldSum[] {
  const sums = new Map<string, HeldSum>()
  for (const part of parts) {
    if (!part) continue
    const { currency, marketValue, profit } = part
    const before = sums.get(currency) ?? { marketValue: 0, profit: 0 }
    // Stores a new object each time, so the parts that came in are left unchanged.
    sums.set(currency, {
      currency,
      marketValue: decimalSum(before.marketValue, marketValue),
      profit: decimalSum(before.profit, profit),
    })
  }
  return [...sums.values()]
}
