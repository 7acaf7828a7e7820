/*
 * Runs one ledger through five readers and expects the same quantity and profit from each: the
 * holdings pane, the plan, a past day, the agent's tool and a canvas. Each case gives the entries
 * and the expected result as a formula over the day's prices, because the quotes come from the
 * test market. The pane, the plan and the past day are computed directly from the holdings. The
 * agent and the canvas go through test services, so the holdings are first saved to an account
 * there.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { countsInTotals, heldInstrumentsOf } from '#features/holdings/pane/heldInstruments.ts'
import { pricedRowOf, sumPaneTotals } from '#features/holdings/pane/holdingValues.ts'
import { pastHoldingsOf } from '#features/review/window/holdings/holdingHistory.ts'
import { beijing, market } from '#local-services/data/dataService.testing.ts'
import { TestCanvases } from '#local-services/operations/canvases/canvases.testing.ts'
import { Turns } from '#local-services/http/turns.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { AGENT_TOOLS } from '#local-services/operations/agent/tools/agentTools.ts'
import { MarketMoment } from '#local-services/operations/agent/tools/MarketMoment.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { toSnapshotQuote } from '#market-data/quotes/quotesStore.ts'
import type { ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import type { BookSnapshot, Holding } from '#packages/core/review/ledger/Holding.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { normalizeHolding } from '#packages/core/review/ledger/normalizeHolding.ts'
import { ReviewTab } from '#state/review/review.testing.ts'
import { heldDayOf } from './useHoldingDay.ts'

/** The prices of a share on the day, and its close before it. */
interface Prices {
  last: number
  before: number
}

interface Case {
  name: string
  /** The day that all screens tell of, once every market has closed. */
  date?: string
  symbol?: string
  holdings: { entries: string[]; books?: string[]; more?: Partial<Holding> }[]
  /**
   * Shares at the end of the day over all holdings, hidden ones included.
   */
  quantity: number
  /** Null when nothing was held, or when it can't be known. */
  profit: ((prices: Prices) => number) | null
  /** Of how many holdings the profit isn't known. */
  unknown?: number
}

const HONG_KONG = { market: 'HK', currency: 'HKD' }

afterAll(() => vi.useRealTimers())

test.each<Case>([
  {
    name: 'an opening entry that was corrected',
    holdings: [{ entries: ['opening 100 @10 2026-03-02'], books: ['2026-03-02 0 1000'] }],
    quantity: 100,
    // The book speaks of 1000 shares and the entry of 100. The entry is what counts.
    profit: ({ last, before }) => 100 * (last - before),
  },
  {
    name: 'a purchase and its sale on one day',
    holdings: [{ entries: ['buy 100 @10', 'sell 100 @11'].map((text) => `${text} 2026-03-13`) }],
    quantity: 0,
    // The day's prices play no part: 100 shares bought at 10 and sold at 11 bring 100, whatever
    // the close.
    profit: () => 100,
  },
  {
    name: 'what was sold out on the day of its book',
    holdings: [{ entries: ['opening 100 @10 2026-03-09', 'sell 100 @11 2026-03-09'], books: ['2026-03-09 0 100'] }],
    quantity: 0,
    profit: null,
  },
  {
    name: 'a holding that was entered on the day, beside an older one',
    holdings: [
      { entries: ['buy 100 @10 2026-03-02'] },
      { entries: ['opening 50 @10 2026-03-13'], more: { accountName: 'Second' } },
    ],
    quantity: 150,
    // The 50 shares that were entered on the day have no known profit. They count in the quantity
    // and in unknown, but not in this sum.
    profit: ({ last, before }) => 100 * (last - before),
    unknown: 1,
  },
  {
    name: 'a screenshot that adds shares',
    holdings: [{ entries: ['opening 200 @10 2026-03-02'], books: ['2026-03-02 0 100', '2026-03-13 100 200'] }],
    quantity: 200,
    profit: null,
    unknown: 1,
  },
  {
    name: 'a split',
    holdings: [{ entries: ['buy 100 @10 2026-03-02', 'more 100 2026-03-13'] }],
    quantity: 200,
    // The new shares had no value the evening before. If the price halves from 10 to 5, this is
    // 200 * 5 - 100 * 10 = 0, so a split alone is no loss.
    profit: ({ last, before }) => 200 * last - 100 * before,
  },
  {
    name: 'a payout in Hong Kong right after a holiday of the mainland',
    date: '2026-02-24',
    symbol: '00700.HK',
    holdings: [{ entries: ['buy 100 @10 2026-02-02', 'dividend 20 2026-02-24'], more: HONG_KONG }],
    quantity: 100,
    // The payout is added to the price change: a rise of 1 on 100 shares gives 100 + 20 = 120.
    profit: ({ last, before }) => 100 * (last - before) + 20,
  },
  {
    name: 'a hidden holding and another account',
    holdings: [
      { entries: ['buy 100 @10 2026-03-02'], more: { status: 'hidden' } },
      { entries: ['buy 50 @10 2026-03-02'], more: { accountName: 'Second' } },
    ],
    quantity: 150,
    // The hidden holding's profit is part of every sum, the agent's too, though the agent's list
    // of holdings leaves out its 100 shares.
    profit: ({ last, before }) => 150 * (last - before),
  },
])('the pane, the plan, a past day, the agent and a canvas agree on $name', async (ledger) => {
  // Cases without a date or symbol are about 2026-03-13 and 600519.SH, so their entries are dated
  // to fit that day.
  const { date = '2026-03-13', symbol = '600519.SH', quantity, profit, unknown = 0 } = ledger
  const nowMs = beijing(`${date.slice('2026-'.length)} 20:00:00`)
  // Just Date is faked. Timers keep running, which the services and their requests may need.
  vi.useFakeTimers({ now: nowMs, toFake: ['Date'] })
  const holdings = ledger.holdings.map(({ entries, books = [], more }) =>
    normalizeHolding(
      holdingOf(
        entries.map((text) => entry(text)),
        { symbol, bookSnapshots: books.map(readBook), ...more },
      ),
    ),
  )
  const instrument = market.catalogueAt(nowMs).findBySymbol(symbol)!
  const markets = new MarketMoment(market, nowMs)
  const quote = market.quote(instrument, nowMs)
  const closes = markets.newestBars(instrument, '1d', 3).map(({ startMs, close }) => {
    return { date: dateKeyOfDay(instrument.schedule.dayOfDailyBar(startMs)), close }
  })
  // The newest bars can include the day itself, so the last one with an earlier date gives the
  // close before. Dates in this form compare correctly as text.
  const before = closes.findLast((bar) => bar.date < date)!.close
  const tradeDateKey = date.replaceAll('-', '')

  const services = await startTestServices()
  services.clock.set({ startMs: nowMs, speed: 0 })
  const account = await services.register()
  const tab = await ReviewTab.open(services, account)
  for (const holding of holdings) tab.state.upsertHolding(holding)
  // The agent and the canvas read the account's data from the services, so the saved holdings have
  // to arrive there before either is asked.
  await tab.state.replayOutbox()
  const reading = { docs: services.operations.documentsOf(account.id), markets, turns: new Turns() } as Reading
  const told = (await AGENT_TOOLS.read_review_workspace.run({}, reading)).data

  const canvases = new TestCanvases(services, account.token, account.id)
  const canvas = await canvases.call<ReviewCanvas>('', 'POST', {
    requestId: 'own',
    source: 'preset',
    presetId: 'my-holdings',
    draft: null,
  })
  const [ofDay] = (await canvases.run(canvas)).answers
  // Without a headline the list is empty and the sum undefined, which the comparison below turns
  // into null.
  const [sumOfCanvas] = ofDay!.headline?.facts.filter(({ source }) => source?.startsWith('My ledger')) ?? []

  const rows = heldInstrumentsOf(holdings, countsInTotals).map((held) => {
    const { last: price, previousClose: preClose, asOfMs: time } = quote
    return pricedRowOf(held, toSnapshotQuote(held.stock, { price, preClose, time }), nowMs, closes)
  })
  // The plan takes the change in percent, not the previous close: from 10 to 11 gives 10.
  const changePercent = (quote.last / quote.previousClose - 1) * 100
  const planned = holdings.map((holding) =>
    heldDayOf(
      holding,
      date,
      { [symbol]: { price: quote.last, changePercent, tradeDateKey } },
      { [symbol]: { price: before, tradeDateKey: '' } },
    ),
  )
  // Unknown values are skipped as long as one is known: 5 and null give 5. If none is known the
  // sum is null, but an empty list gives 0.
  const sum = (values: readonly (number | null)[]) => {
    const known = values.filter((value) => value !== null)
    return known.length > 0 || values.length === 0 ? known.reduce((total, value) => total + value, 0) : null
  }
  // A null formula stays null and must match exactly. A number may differ slightly, as the readers
  // reach it by different calculations.
  const earned = profit && expect.closeTo(profit({ last: quote.last, before }), 4)
  const totals = sumPaneTotals(rows)
  const hidden = holdings.filter(({ status }) => status === 'hidden')
  // The sum of no hidden holdings is 0, not null, so the subtraction below holds for every case.
  const hiddenQuantity = sum(hidden.map((holding) => holding.quantity))!
  expect({
    pane: {
      quantity: sum(rows.map((row) => row.quantity)),
      profit: totals.todayPnl,
      unknown: totals.unknownCount,
    },
    plan: {
      quantity: sum(planned.map((day) => day.quantity)),
      profit: sum(planned.map(({ pnl }) => pnl)),
      unknown: planned.filter(({ isDayUnknown }) => isDayUnknown).length,
    },
    pastDay: sum(pastHoldingsOf(holdings, date).map((past) => past.quantity)),
    agent: {
      quantity: sum(told.holdings.map((holding) => holding.quantity)),
      accounts: told.holdings.flatMap(({ accountName }) => accountName ?? []),
      profit: told.daySums[0]?.profit ?? null,
      unknown: told.daySums[0]?.unknownCount ?? 0,
    },
    canvas: {
      profit: sumOfCanvas?.value ?? null,
      unknown: Number(/leaves out (\d+)/.exec(ofDay!.notes.join())?.[1] ?? 0),
    },
  }).toEqual({
    pane: { quantity, profit: earned, unknown },
    plan: { quantity, profit: earned, unknown },
    pastDay: quantity,
    agent: {
      quantity: quantity - hiddenQuantity,
      accounts: holdings.flatMap(({ accountName }) => accountName ?? []),
      profit: earned,
      unknown,
    },
    // It begins with the mainland's stocks that are still held.
    canvas: { profit: quantity === 0 || symbol.endsWith('.HK') ? null : earned, unknown },
  })
})

/** Written as "<date> <quantity before> <quantity>". */
function readBook(text: string, index: number): BookSnapshot {
  const [date = '', previousQuantity, quantity] = text.split(' ')
  // In "2026-03-13 100 200" the earlier quantity comes first, so the book goes from 100 to 200
  // shares. The cost is 10 on both sides, and the index as recordedAt keeps the books in the order
  // in which the case lists them.
  const figures = { quantity: Number(quantity), previousQuantity: Number(previousQuantity) }
  return { date, source: 'screenshot', ...figures, avgCost: 10, previousAvgCost: 10, recordedAt: index }
}
