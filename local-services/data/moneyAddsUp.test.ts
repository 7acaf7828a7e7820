/*
 * Checks that the simulated market agrees with itself, down to exact sums. The first test takes
 * whole days and compares order sizes, boards and dragon lists with the turnover. The second picks
 * a moment for each instrument and compares trades, order flow, book and daily report. Both gather
 * contradictions as text and expect none at the end, so one run shows several at once. Counts
 * beside them make sure that the cases of interest did occur.
 */
import { expect, test } from 'vitest'
import { boardsOf, isMember } from '#local-services/market/catalogue/boards.ts'
import { booksOf } from '#local-services/market/companies/Books.ts'
import { isTraded } from '#local-services/market/catalogue/Instrument.ts'
import { connectTradesOf } from '#local-services/market/days/connectTrades.ts'
import { MAINLAND, type ShareDay, type Steps } from '#local-services/market/days/MarketDays.ts'
import { flowBySize } from '#local-services/market/days/orderSizes.ts'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { beijing, market } from './dataService.testing.ts'

const NOW_MS = beijing('12-22 20:00')
const CHECKED_DAYS = 300

/**
 * Runs a stepwise computation to its end in one go. What it yields on the way is ignored, and only
 * the value of the final step is returned.
 */
function finish<Result>(steps: Steps<Result>): Result {
  for (let step = steps.next(); ; step = steps.next()) if (step.done) return step.value
}

const sumOf = <Item>(items: readonly Item[], valueOf: (item: Item) => number) =>
  items.reduce((sum, item) => sum + valueOf(item), 0)

/** What a day's figures say about one another that is not so. */
function contradictions(shares: readonly ShareDay[]): string[] {
  const faults: string[] = []
  // Records the text only if the condition fails. The value of the expression itself is not used.
  const check = (holds: boolean, fault: string) => holds || faults.push(fault)
  for (const at of shares) {
    const { share, report } = at
    const sizes = flowBySize(at)
    const name = `${share.displaySymbol} on ${new Date(report.day * DAY_MS).toISOString().slice(0, 10)}`
    // Compared exactly, so splitting by size may not lose even a rounding remainder. The sells
    // below are what is left of the turnover after the buys.
    check(sumOf(sizes, (size) => size.boughtTurnover) === report.boughtTurnover, `${name}: sizes are not the buys`)
    check(
      sumOf(sizes, (size) => size.soldTurnover) === report.turnover - report.boughtTurnover,
      `${name}: sizes are not the sells`,
    )
    check(
      sumOf(sizes, (size) => size.boughtLots + size.soldLots) * share.lotSize === report.volume,
      `${name}: sizes are not the volume`,
    )
    check(report.volume < booksOf(share).sharesOn(report.day).float, `${name}: more was traded than floats`)
    const { buy, sell } = connectTradesOf(at)
    check(Math.min(buy, sell) >= 0 && buy + sell < report.turnover, `${name}: the channel traded too much`)
  }
  // A share in two industries would make the sum too large, and one in none would make it too
  // small.
  const members = boardsOf('CN', 'industry').map((board) => shares.filter(({ share }) => isMember(board, share)))
  check(sumOf(members, ({ length }) => length) === shares.length, 'the industries are not the market')
  return faults
}

test('on any day the order sizes add up to the buys and sells, and the boards to the market', () => {
  // A fixed seed picks the same days on each run, so a failure can be repeated.
  const random = seededRandom(51)
  const today = market.catalogueAt(NOW_MS).day
  const faults: string[] = []
  let listingCount = 0
  let soleBuyerCount = 0
  for (let i = 0; i < CHECKED_DAYS; i++) {
    // Goes back up to 15 × 365 = 5475 days and then to a trading day before that, since the random
    // day may be a holiday.
    const day = MAINLAND.previousTradingDay(today - Math.floor(random() * 15 * 365))
    faults.push(...contradictions(finish(market.days.on(day, NOW_MS))))
    for (const { share, turnover, buyers, sellers } of finish(market.dragonLists.on(day, NOW_MS))) {
      listingCount++
      const seats = [...buyers, ...sellers]
      // Counts listings whose first buyer alone took more than 30 percent of the turnover. Their
      // share is bounded at the end.
      if (buyers[0]!.buy > 0.3 * turnover) soleBuyerCount++
      // The seats may account for the whole turnover in buys, but for no more than half of it in
      // sells.
      if (sumOf(seats, ({ buy }) => buy) > turnover || sumOf(seats, ({ sell }) => sell) > turnover / 2)
        faults.push(`${share.displaySymbol} on day ${day}: the seats traded too much`)
    }
  }
  // Ten contradictions are enough to see a pattern and keep the failure message short.
  expect(faults.slice(0, 10)).toEqual([])
  // Over 300 days this asks for more than 1200 and fewer than 3600 listings.
  expect(listingCount / CHECKED_DAYS).toBeGreaterThan(4)
  expect(listingCount / CHECKED_DAYS).toBeLessThan(12)
  expect(soleBuyerCount / listingCount).toBeGreaterThan(0.04)
  expect(soleBuyerCount / listingCount).toBeLessThan(0.15)
})

test('at any time the trades of every instrument add up to its order flow, and its book stands around the last price', () => {
  const random = seededRandom(52)
  const { instruments } = market.catalogueAt(NOW_MS)
  const faults: string[] = []
  let sealedCount = 0
  for (const instrument of instruments.filter(isTraded)) {
    // Starts 400 days back, or on the day of listing for younger instruments, so that no moment
    // before the listing is drawn.
    const fromMs = Math.max(NOW_MS - 400 * DAY_MS, instrument.listedDay * DAY_MS)
    const nowMs = Math.floor(fromMs + random() * (NOW_MS - fromMs))
    const [flow, book] = [market.flow(instrument, nowMs), market.book(instrument, nowMs)]
    // Without a flow or a book at that moment there is nothing to compare.
    if (!flow || !book) continue
    const { last, high, low } = market.quote(instrument, nowMs)
    const check = (holds: boolean, fault: string) =>
      holds || faults.push(`${instrument.displaySymbol} at ${new Date(nowMs).toISOString()}: ${fault}`)

    // The tick limit equals the ticks in one minute, because the trades are compared with the flow
    // of the last minute.
    const trades = market.trades(instrument, nowMs, { sinceMs: flow.openMs - 1, maxTicks: MINUTE_MS / TICK_MS })
    // Side 1 is matched with the bought volume and side -1 with the sold volume.
    const volumeOf = (side: number) => sumOf(trades, (trade) => (trade.side === side ? trade.volume : 0))
    const turnover = sumOf(trades, (trade) => trade.turnover)
    const { boughtVolume, soldVolume, boughtTurnover, soldTurnover } = flow.lastMinute
    check(volumeOf(1) === boughtVolume && volumeOf(-1) === soldVolume, 'the trades are not the minute')
    check(turnover === boughtTurnover + soldTurnover, 'the trades cost something else')
    check(
      trades.every(({ price }) => price <= high! && price >= low!),
      'a trade outside of the day',
    )

    const [bids, asks] = [book.bids.map(({ price }) => price), book.asks.map(({ price }) => price)]
    const isSorted = (prices: number[]) => prices.every((price, i) => i === 0 || price > prices[i - 1]!)
    // Bids come best first, so they are reversed to rise from the lowest bid to the highest ask.
    // Bids of 9.99 and 9.98 with asks of 10.00 and 10.01 give 9.98, 9.99, 10.00, 10.01. The strict
    // rise also rules out a bid at or above an ask.
    check(isSorted([...bids.toReversed(), ...asks]), 'the book is out of order')
    check([bids[0], asks[0]].includes(last), 'the last price is not in the book')
    const report = market.day(instrument, flow.day, nowMs)
    if (!report?.queuedVolume) continue
    sealedCount++
    // At the upper limit the buyers queue and no asks are left. At the lower limit it is the other
    // way round.
    const [empty, full] = report.close === report.limits!.up ? [book.asks, book.bids] : [book.bids, book.asks]
    check(empty.length === 0 && full[0]!.volume === report.queuedVolume, 'the queue at the limit is another')
  }
  expect(faults.slice(0, 10)).toEqual([])
  // Without a single sealed instrument, the checks of the queue would have passed without ever
  // running.
  expect(sealedCount).toBeGreaterThan(0)
})
