import { z } from 'zod'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import { defineTool } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { MarketMoment } from '#local-services/operations/agent/tools/MarketMoment.ts'
import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { holdingCurrency, marketDateOf, type Holding } from '#packages/core/review/ledger/Holding.ts'
import { computeHoldingDayPnl, hasPayoutOn } from '#packages/core/review/ledger/profits.ts'
import { tellPlanStocks } from '#packages/core/review/planStocks.ts'
import { activeWatchItems } from '#packages/core/review/records/watchItems.ts'
import { REVIEW_MARKETS, REVIEW_MARKET_TABLE, type ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { StoredDays } from './StoredDays.ts'
import { StoredLedger } from './StoredLedger.ts'

const MAX_HOLDINGS = 100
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
    const now = () => nowMs
    const today = latestBegunTradeDate(nowMs, market)
    const days = new StoredDays(docs, now)
    // A question from a replay must learn nothing of later days.
    const latest = days.dates(market).findLast((day) => day <= today) ?? today
    const shownDate = date && date <= today ? date : latest
    const day = days.read({ market, date: shownDate })
    const { notes = {}, workflow, holdingReviews = [], session } = day
    const dayProfits: DayProfit[] = []
    const held = await turns.map(new StoredLedger(docs, now).holdings(), (holding) => {
      const { id, symbol, name, thesis, trades, deletedAt } = holding
      const { quantity, avgCost, cycleStart, realizedPnl, dividends } = computePositionFromTrades(trades, today)
      // What was sold on the day has earned or lost something, too.
      const ofDay = deletedAt ? undefined : dayProfitOf(holding, markets)
      if (ofDay) dayProfits.push(ofDay)
      if (deletedAt || quantity <= 0) return undefined
      const { decision, conclusion } = holdingReviews.find(({ holdingId }) => holdingId === id) ?? {}
      const figures = { quantity, avgCost, heldSince: cycleStart, realizedPnl, dividends }
      return { symbol, name, currency: holdingCurrency(holding), ...figures, thesis, decision, conclusion }
    })
    const newestFirst = held.filter((holding) => holding !== undefined).toReversed()
    return {
      data: {
        date: shownDate,
        market,
        isCompleted: session?.status === 'completed',
        notes: Object.fromEntries(Object.entries(notes).filter(([, text]) => text)),
        marketBias: workflow?.marketBias ?? null,
        positionPct: workflow?.positionPct ?? null,
        plan: tellPlanStocks(day),
        memo: workflow?.battleMemo ?? null,
        watchItems: activeWatchItems(workflow?.watchItems ?? []),
        holdings: newestFirst.slice(0, MAX_HOLDINGS),
        holdingCount: newestFirst.length,
        dayProfits: dayProfits.slice(0, MAX_HOLDINGS),
      },
    }
  },
})

interface DayProfit {
  symbol: string
  name: string
  currency: string
  date: string
  profit: number
}

/** What the last trading day has brought a holding, as the holdings panel counts it. Undefined when that isn't known. */
function dayProfitOf(holding: Holding, markets: MarketMoment): DayProfit | undefined {
  const { symbol, name, trades } = holding
  const instrument = markets.catalogue.findBySymbol(symbol)
  const currency = holdingCurrency(holding)
  if (!instrument || instrument.currency !== currency) return undefined
  const { last, previousClose, asOfMs } = markets.read((market, nowMs) => market.quote(instrument, nowMs))
  const date = marketDateOf(asOfMs, holding.market)
  const { quantity } = computePositionFromTrades(trades, date)
  const isConcerned = quantity > 0 || trades.some((trade) => trade.date === date)
  // A quote's previous close has been lowered by the day's payout, which the ledger counts by itself.
  const isBefore = ({ startMs }: MarketBar) => dateKeyOfDay(instrument.schedule.dayOfDailyBar(startMs)) < date
  const rawClose = hasPayoutOn(trades, date)
    ? markets.newestBars(instrument, '1d', 2).findLast(isBefore)?.close
    : undefined
  const profit = isConcerned ? computeHoldingDayPnl(trades, date, last, rawClose ?? previousClose) : null
  return profit === null ? undefined : { symbol, name, currency, date, profit }
}
