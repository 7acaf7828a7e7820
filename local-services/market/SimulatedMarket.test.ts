/*
 * Checks the simulated market mostly against itself: bars of one timeframe against those of
 * another, quotes against days, and followers against what they follow. The tests share one market
 * and its catalogue at a fixed instant; where earlier questions must not matter, a test makes a
 * market of its own. Faults are often gathered in a list that must be empty, so that a failure
 * names the instruments concerned.
 */
import { expect, test } from 'vitest'
import { canonicalSymbolKey, symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import { quotedDecimals } from '#packages/core/instruments/prices/quotedDecimals.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { DAY_MS, dayOfDateKey, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { BAR_INTERVALS, type BarInterval } from '#packages/core/wire/bars.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { contractDigits, newestMonthOf } from './catalogue/deliveryMonths.ts'
import { statusOn, type Instrument } from './catalogue/Instrument.ts'
import { MarketClock } from './MarketClock.ts'
import type { MarketBar } from './readings/MarketBar.ts'
import { SimulatedMarket } from './SimulatedMarket.ts'

const shanghai = (time: string) => Date.parse(`${time}+08:00`)
/**
 * A Tuesday morning while mainland shares trade. The 5m bar that began at 10:40 is seven seconds
 * old, so the newest bar is not final.
 */
const NOW_MS = shanghai('2026-12-22T10:40:07')

const market = new SimulatedMarket()
const catalogue = market.catalogueAt(NOW_MS)
const bySymbol = (symbol: string) => catalogue.instruments.find(({ displaySymbol }) => displaySymbol === symbol)!
const barsOf = (instrument: Instrument, interval: BarInterval, limit: number, nowMs = NOW_MS, beforeMs?: number) =>
  market.bars(instrument, { interval, limit, nowMs, beforeMs }).bars

/**
 * Folds bars into the text of the one bar that they should add up to: first open, highest high,
 * lowest low, last close, and the sums of the rest. Opens of 10 and 11 with closes of 11 and 12
 * give an open of 10 and a close of 12. Texts are compared exactly, so volume and turnover must
 * add up without any rounding difference.
 */
function aggregate(bars: MarketBar[]): string {
  const sum = (pick: (bar: MarketBar) => number) => bars.reduce((total, bar) => total + pick(bar), 0)
  const [high, low] = [Math.max(...bars.map((bar) => bar.high)), Math.min(...bars.map((bar) => bar.low))]
  // Becoming final adds one revision to a bar, whatever its length. Left in, 240 final minutes
  // would count 240 too many, but the one 4h bar made of them only 1.
  const ticks = sum((bar) => bar.revision - Number(bar.isFinal))
  return [
    bars[0]?.open,
    high,
    low,
    bars.at(-1)?.close,
    sum((bar) => bar.volume),
    sum((bar) => bar.turnover),
    ticks,
  ].join()
}

function isSound({ open, high, low, close, volume, turnover }: MarketBar, { tickSize }: Instrument): boolean {
  // Division of decimals is inexact: 0.3 / 0.1 gives 2.9999999999999996, which must still pass as
  // three ticks.
  const isOnTick = (price: number) => Math.abs(price / tickSize - Math.round(price / tickSize)) < 1e-6
  const isOrdered = low > 0 && low <= Math.min(open, close) && high >= Math.max(open, close)
  return isOrdered && [open, high, low, close].every(isOnTick) && volume >= 0 && turnover >= 0
}

/** What is wrong with the last day that had begun at `nowMs`, in all its timeframes. */
function contradictions(instrument: Instrument, nowMs: number): string[] {
  const { schedule } = instrument
  const [daily] = barsOf(instrument, '1d', 1, nowMs)
  // Nothing has traded yet, as on the morning of a listing, so there is nothing to compare.
  if (!daily) return []
  const windows = schedule.windowsOf(schedule.dayOfDailyBar(daily.startMs))
  // The starts of all minutes that have begun, including the one under way. For a window from
  // 09:30, 10:40:07 gives 71 of them, from 09:30 to 10:40.
  const openMinutes = windows
    .flatMap(({ startMs, endMs }) =>
      Array.from({ length: (endMs - startMs) / MINUTE_MS }, (_, i) => startMs + i * MINUTE_MS),
    )
    .filter((startMs) => startMs <= nowMs)
  const minutes = barsOf(instrument, '1m', openMinutes.length, nowMs)
  const faults: string[] = []
  // Exactly as many minutes were asked for as should exist. If one were missing, an earlier minute
  // from before the session would take its place, and the starts would differ.
  if (minutes.map((bar) => bar.startMs).join() !== openMinutes.join()) faults.push('minutes do not fill the session')
  if (!minutes.every((bar) => isSound(bar, instrument))) faults.push('an unsound minute')
  if (aggregate([daily]) !== aggregate(minutes)) faults.push('1d is not its minutes')

  for (const interval of BAR_INTERVALS.slice(1, BAR_INTERVALS.indexOf('1d'))) {
    // Enough bars for the whole day. Each window may end in a bar cut short, so there is one more
    // for each, and one to spare: 240 minutes in two windows need at most 4 + 2 + 1 = 7 bars of
    // 1h.
    const limit =
      Math.ceil(openMinutes.length / (parseInt(interval) * (interval.endsWith('h') ? 60 : 1))) + windows.length + 1
    // The generous limit can also bring bars of the day before, which do not belong in the sum.
    const bars = barsOf(instrument, interval, limit, nowMs).filter((bar) => bar.startMs >= openMinutes[0]!)
    const isItsMinutes = (bar: MarketBar) =>
      aggregate([bar]) === aggregate(minutes.filter(({ startMs }) => startMs >= bar.startMs && startMs < bar.endMs))
    // The sum covers the whole day. The last twelve bars, with the one still under way, must also
    // match their own minutes one by one.
    if (aggregate(bars) !== aggregate(minutes) || !bars.slice(-12).every(isItsMinutes))
      faults.push(`${interval} is not its minutes`)
  }
  for (const interval of BAR_INTERVALS.slice(BAR_INTERVALS.indexOf('1w'))) {
    const [bar] = barsOf(instrument, interval, 1, nowMs)
    // 366 daily bars reach back to the start of a yearly bar even in a leap year. Those before the
    // bar's start are dropped.
    const days = barsOf(instrument, '1d', 366, nowMs).filter(({ startMs }) => startMs >= bar!.startMs)
    if (aggregate([bar!]) !== aggregate(days)) faults.push(`${interval} is not its days`)
  }
  const quote = market.quote(instrument, nowMs)
  // Without volume the quote may already be of the next day, as after the opening auction, while
  // the newest daily bar is still the previous one.
  if (
    quote.volume > 0 &&
    [quote.last, quote.high, quote.volume].join() !== [daily.close, daily.high, daily.volume].join()
  )
    faults.push('the quote is not its day')
  return faults.map((fault) => `${instrument.displaySymbol} at ${new Date(nowMs).toISOString()}: ${fault}`)
}

test('every instrument agrees with itself in all timeframes, at a random instant of its life', () => {
  const random = seededRandom(5)
  const faults = catalogue.instruments.flatMap((instrument) => {
    // With a chance of 0.7 the instant lies in 2025 or later, otherwise anywhere since the
    // listing. An instrument listed after the start of 2025 begins at its listing either way. The
    // seed is fixed, so each run tests the same instants.
    const fromMs = Math.max(instrument.listedDay * DAY_MS, random() < 0.7 ? shanghai('2025-01-01T00:00') : 0)
    return contradictions(instrument, Math.floor(fromMs + random() * (NOW_MS - fromMs)))
  })
  expect(faults).toEqual([])
})

test('identifiers, symbols and names each stand for one instrument', () => {
  const { instruments } = catalogue
  // An empty catalogue would pass all the comparisons below.
  expect(instruments.length).toBeGreaterThan(1000)
  expect(new Set(instruments.map(({ instrumentId }) => instrumentId)).size).toBe(instruments.length)
  expect(new Set(instruments.map(({ displaySymbol }) => displaySymbol)).size).toBe(instruments.length)
  const companies = instruments.filter(({ type }) => type === 'stock')
  expect(new Set(companies.map(({ names }) => names.zh)).size).toBe(companies.length)
})

test('the page takes every instrument for what it is, with its own key and the same hours', () => {
  const misread = catalogue.instruments.filter(({ displaySymbol, market, type, assetClass, schedule }) => {
    // The page has no type for commodities, and goes by their symbols.
    const givenType = assetClass === 'commodity' ? assetClass : type
    const stock = normalizeStockInfo({
      code: displaySymbol,
      market,
      type: givenType,
      sessionProfile: schedule.profile.label,
    })!
    const hasItsKey = symbolCodeKey(stock) === displaySymbol && canonicalSymbolKey(displaySymbol) === displaySymbol
    // Schedules are compared by identity, so `tradingScheduleOf` must return the very object that
    // the instrument holds, not an equal one.
    return !hasItsKey || stock.market !== market || stock.type !== type || tradingScheduleOf(stock) !== schedule
  })
  expect(misread.map(({ displaySymbol }) => displaySymbol)).toEqual([])
})

test.each([
  ['volume', (bar: MarketBar) => bar.volume],
  ['range', (bar: MarketBar) => bar.high - bar.low],
])('the %s of minute bars makes no step at the full hour', (_, sizeOf) => {
  // 20,000 minutes are almost 14 days, which gives over 300 full hours to average.
  const bars = barsOf(bySymbol('BTC/USDT'), '1m', 20_000)
  const sizeFrom = (index: number) => bars.slice(index, index + 5).reduce((sum, bar) => sum + sizeOf(bar), 0)
  const usualStepAt = (minute: number) => {
    // Five bars are left out at each end, since an edge needs five minutes before it and five from
    // it on.
    const edges = [...bars.keys()].slice(5, -5).filter((i) => new Date(bars[i]!.startMs).getUTCMinutes() === minute)
    // The logarithm makes a doubling and a halving count the same, 0.69 each, and its absolute
    // value keeps them from cancelling out.
    return edges.reduce((sum, i) => sum + Math.abs(Math.log(sizeFrom(i) / sizeFrom(i - 5))), 0) / edges.length
  }
  // Minute 20 shows how much five minutes usually differ from the five before. The full hour may
  // exceed that by less than 60 percent.
  expect(usualStepAt(0)).toBeLessThan(1.6 * usualStepAt(20))
})

test.each([
  ['IF9999.CFX', '000300.SH'],
  ['GC1', 'XAU/USD'],
  ['AU9999.SHF', 'AU9999.SGE'],
])('%s stays close to %s', (tracker, underlying) => {
  const [own, followed] = [tracker, underlying].map((symbol) => barsOf(bySymbol(symbol), '1w', 100))
  // Bars are paired by their position, so both instruments need a bar in each of the same weeks.
  expect(Math.max(...own!.map((bar, i) => Math.abs(bar.close / followed![i]!.close - 1)))).toBeLessThan(0.02)
})

test('the same instant gives the same figures, whatever was asked before, and history never changes', () => {
  const copper = bySymbol('CU9999.SHF')
  const live = new SimulatedMarket().bars(copper, { interval: '5m', limit: 200, nowMs: NOW_MS }).bars
  // The newest live bar is still under way and will change, so the later question ends before it
  // and asks for one bar fewer.
  const aMonthLater = barsOf(copper, '5m', 199, NOW_MS + 30 * DAY_MS, live.at(-1)!.startMs)
  expect(aMonthLater).toEqual(live.slice(0, -1))
  expect(barsOf(copper, '5m', 200)).toEqual(live)
  // With another argument the market must give other figures. Otherwise the equalities above would
  // prove little.
  expect(new SimulatedMarket(1).bars(copper, { interval: '5m', limit: 200, nowMs: NOW_MS }).bars).not.toEqual(live)
})

test.each<BarInterval>(['4h', '1d', '1w', '1y'])(
  'pages of %s bars reach back to the listing without a gap or a double',
  (interval) => {
    const share = catalogue.instruments.find(({ isNewListing }) => isNewListing)!
    const paged: MarketBar[] = []
    // Pages are read from the newest back. The first has no `beforeMs` and so starts from now;
    // each later one ends before the oldest bar read so far. A bar repeated or left out at a seam
    // would show in the comparison with one long page.
    for (let hasMore = true; hasMore;) {
      const page = market.bars(share, { interval, limit: 37, nowMs: NOW_MS, beforeMs: paged[0]?.startMs })
      paged.unshift(...page.bars)
      hasMore = page.hasMore
    }
    expect(paged).toEqual(barsOf(share, interval, 5000))
    // Reaching back to the listing means that the oldest bar opens at the price of the first day.
    expect(paged[0]!.open).toBe(market.day(share, share.listedDay, NOW_MS)!.open)
  },
)

test.each(['600519.SH', 'RB9999.SHF', '00700.HK', 'AAPL', 'EUR/USD', 'BTC/USDT'])(
  'the bars of %s end when the chart expects',
  (symbol) => {
    const instrument = bySymbol(symbol)
    // The chart's function knows an instrument by its symbol and the label of its session profile,
    // so both are added here.
    const known = { ...instrument, symbol, sessionProfile: instrument.schedule.profile.label }
    for (const interval of BAR_INTERVALS) {
      const bars = barsOf(instrument, interval, 8)
      // The expected end is worked out from the start alone. A bar still under way must therefore
      // already carry the end it will have.
      expect(
        bars.map((bar) => bar.endMs),
        interval,
      ).toEqual(bars.map((bar) => barCloseTime(known, interval, bar.startMs)))
    }
  },
)

test('a bar gains a revision with each tick, rests over lunch, and one more when it is final', () => {
  const revisionAt = (time: string) => {
    const [bar] = barsOf(bySymbol('600519.SH'), '4h', 1, shanghai(`2026-12-22T${time}`))
    return [bar!.revision, bar!.isFinal]
  }
  // A tick comes every three seconds, the first at the opening itself. The two hours until 11:30
  // are 7200 seconds and give 2400 ticks, the afternoon as many again. At 15:00 no tick is added,
  // only the revision for being final.
  expect(['09:30:00', '09:30:03', '11:29:59', '12:30:00', '14:59:59', '15:00:00'].map(revisionAt)).toEqual([
    [1, false],
    [2, false],
    [2400, false],
    [2400, false],
    [4800, false],
    [4801, true],
  ])
})

test('a share shows yesterday until 09:25, then the auction price at which it opens', () => {
  const share = bySymbol('000001.SZ')
  const [before, auction, opened] = ['09:24:59', '09:25:00', '09:30:00'].map((time) =>
    market.quote(share, shanghai(`2026-12-22T${time}`)),
  )
  // At 09:25 the quote changes to the new day: yesterday's last price becomes the previous close,
  // and the opening price is known although nothing has been traded.
  expect(auction).toMatchObject({ previousClose: before!.last, open: opened!.open, last: opened!.open, volume: 0 })
  expect(before!.revision < auction!.revision && auction!.revision < opened!.revision).toBe(true)
  expect(market.auction(share, catalogue.day, shanghai('2026-12-22T09:24:59'))).toBeUndefined()
  expect(market.auction(share, catalogue.day, NOW_MS)).toMatchObject({ price: opened!.open, volume: opened!.volume })
  // `day` gives no figures for a day that is still under way.
  expect(market.day(share, catalogue.day, NOW_MS)).toBeUndefined()
})

test.each([
  { share: '000001.SZ', time: '08:00:00' },
  { share: '000001.SZ', time: '09:25:00' },
  { share: '000001.SZ', time: '10:40:07' },
  { share: '600666.SH', time: '10:40:07' },
])('the limits of $share at $time are those of the day that its quote is of', ({ share, time }) => {
  const nowMs = shanghai(`2026-12-22T${time}`)
  const { previousClose } = market.quote(bySymbol(share), nowMs)
  // The limit is ten percent above the previous close, rounded to cents: 10.03 * 110 = 1103.3,
  // which rounds to 1103 and gives 11.03. At 08:00 the quote is still of the last trading day, so
  // the limits must be of that day too.
  expect(market.limits(bySymbol(share), nowMs)!.up).toBe(Math.round(previousClose * 110) / 100)
})

test('a new listing appears on its day and stands at its issue price until the first trade', () => {
  const morningMs = shanghai('2026-12-10T08:00')
  const share = catalogue.instruments.findLast(({ isNewListing }) => isNewListing)!
  expect(new SimulatedMarket().catalogueAt(morningMs - DAY_MS).find(share.instrumentId)).toBeUndefined()
  expect(barsOf(share, '1d', 10, morningMs)).toEqual([])
  // Last price and previous close are the same, so the share shows no change before it has traded.
  expect(market.quote(share, morningMs)).toMatchObject({
    last: share.model.referencePrice,
    previousClose: share.model.referencePrice,
    open: null,
  })
})

test('A-shares keep their limits, and reach them in runs both ways', () => {
  const runs = { up: 0, down: 0 }
  for (const share of catalogue.instruments.filter(({ assetClass }) => assetClass === 'cn-stock')) {
    // The 300 calendar days that end with yesterday. Days without trading come back undefined and
    // are dropped, so a Friday and the Monday after it become neighbours.
    const days = Array.from({ length: 300 }, (_, i) => market.day(share, catalogue.day - 300 + i, NOW_MS)).filter(
      (day) => day !== undefined,
    )
    expect(days.filter(({ high, low, limits }) => high > limits!.up || low < limits!.down)).toEqual([])
    for (const side of ['up', 'down'] as const) {
      const isAtLimit = days.map((day) => day.close === day.limits![side])
      // Counts the days at a limit whose previous trading day closed there too. Three such closes
      // in a row count as 2, and a single one as 0.
      runs[side] += isAtLimit.filter((holds, i) => holds && isAtLimit[i - 1]).length
    }
  }
  // The smaller count must pass, so runs in one direction cannot make up for missing ones in the
  // other.
  expect(Math.min(runs.up, runs.down)).toBeGreaterThan(10)
})

test('a suspended share and a delisted one rest at their last close', () => {
  const resting = catalogue.instruments.filter((instrument) => statusOn(instrument, catalogue.day) !== 'active')
  // Just two instruments of the list are not active, and they come in this order.
  expect(resting.map((instrument) => statusOn(instrument, catalogue.day))).toEqual(['suspended', 'inactive'])
  for (const share of resting)
    expect(market.quote(share, NOW_MS).last).toBe(market.day(share, share.lastDay, NOW_MS)!.close)
  // Only the suspended one is still quoted each day, and that day has no trade.
  expect(resting.map((share) => market.quote(share, NOW_MS).volume > 0)).toEqual([false, true])
})

test('an index goes on growing as the companies do that it stands for', () => {
  const later = Date.UTC(2046, 0, 2)
  const { instruments } = market.catalogueAt(later)
  const growthOf = (instrument: Instrument) => {
    const years = barsOf(instrument, '1y', 20, later)
    return years.at(-1)!.close / years[0]!.close
  }
  const japanese = instruments.filter(({ model }) => model.market === 'JP')
  const [index] = japanese.filter(({ type }) => type === 'index')
  // Companies that also hand out shares are left out, because more shares of the same company
  // lower the price of each.
  const companies = japanese.filter(({ dividends, type }) => type === 'stock' && dividends !== 'cashAndShares')
  const average = companies.reduce((sum, company) => sum + growthOf(company), 0) / companies.length
  // Without real growth, an index and companies that all stood still would pass the next check.
  expect(average).toBeGreaterThan(2)
  // With an average growth of 3, the index may have grown between 2.4 and 3.6 times.
  expect(Math.abs(growthOf(index!) / average - 1)).toBeLessThan(0.2)
})

test('the main contract is the busiest dated one, and a contract meets the index at delivery', () => {
  const dated = catalogue.instruments.filter(
    ({ displaySymbol, futures }) => displaySymbol.startsWith('RB') && futures?.kind === 'dated',
  )
  const busiest = dated.toSorted((a, b) => market.quote(b, NOW_MS).volume - market.quote(a, NOW_MS).volume)[0]!
  // The main contract has no prices of its own here: its minutes are those of the dated contract
  // with the most volume.
  expect(barsOf(bySymbol('RB9999.SHF'), '1m', 60)).toEqual(barsOf(busiest, '1m', 60))

  // `find` still knows an expired contract, although the catalogue's `instruments` do not list it.
  const expired = catalogue.find('cn.futures.shfe.rb2612')!
  expect(statusOn(expired, catalogue.day)).toBe('inactive')
  expect(market.quote(expired, NOW_MS).last).toBe(market.day(bySymbol('RB8888.SHF'), expired.lastDay, NOW_MS)!.close)
  // None of these exists: the first is at another exchange than the contract above, the second has
  // a month 13, and the third is for January 2030, too far ahead to be listed.
  expect(
    ['cn.futures.dce.rb2612', 'cn.futures.shfe.rb2613', 'cn.futures.shfe.rb3001'].map((id) => catalogue.find(id)),
  ).toEqual([undefined, undefined, undefined])
})

// Three digits hold only the last digit of the year, so 002 may be February 2020 or 2030. In June
// 2029 the contract for 2030 is not listed yet and the digits still mean 2002; by August it is,
// and they mean 3002.
test.each([
  { digits: '002', date: '2029-06-01', contract: '2002' },
  { digits: '002', date: '2029-08-01', contract: '3002' },
  { digits: '912', date: '2027-01-05', contract: '1912' },
])('on $date, the newest listed contract with the digits $digits is $contract', ({ digits, date, contract }) => {
  expect(contractDigits(newestMonthOf(digits, dayOfDateKey(date)))).toBe(contract)
})

test('in the mainland edition, Korean shares trade on no holiday from 2027 on', () => {
  const simulated = new SimulatedMarket()
  const share = bySymbol('005930.KR')
  // Asked at the end of February 2027, when both dates have passed. Undefined therefore means that
  // there was no trading, not that the day is unfinished.
  const hasTraded = (date: string) =>
    simulated.day(share, dayOfDateKey(date), shanghai('2027-02-28T12:00')) !== undefined
  expect({ lastYear: hasTraded('2026-02-17'), thisYear: hasTraded('2027-02-08') }).toEqual({
    lastYear: true,
    thisYear: false,
  })
})

test('the clock runs from any start, at most a hundred times as fast, and tells when it was set back', () => {
  let realMs = 5000
  const clock = new MarketClock(() => realMs)
  // The speed is cut to 100, so ten real milliseconds become 1000 and the clock shows 10,000. The
  // start of 9000 lies ahead of the 5000 shown before, so the epoch stays 0.
  clock.set({ startMs: 9000, speed: 1000 })
  realMs += 10
  expect([clock.now(), clock.epoch]).toEqual([10_000, 0])
  // Now the start lies before the time shown, which raises the epoch.
  clock.set({ startMs: 0 })
  expect([clock.now(), clock.epoch]).toEqual([0, 1])
})

test('price texts have the decimals to tell every tick', () => {
  // A tick must survive being written with the quoted decimals: 0.25 stays itself with two, but
  // becomes 0.3 with one. Ticks below 0.0001 are not checked.
  const tooCoarse = catalogue.instruments.filter(
    ({ market, displaySymbol, tickSize }) =>
      tickSize >= 0.0001 && Number(tickSize.toFixed(quotedDecimals(market, displaySymbol))) !== tickSize,
  )
  expect(tooCoarse.map(({ displaySymbol }) => displaySymbol)).toEqual([])
})

test('a mainland index counts its volume in lots, as the charts label it', () => {
  // The first of two bars is the last complete day, as today's is still growing.
  const { volume, turnover } = barsOf(bySymbol('000001.SH'), '1d', 2)[0]!
  // A lot is 100 shares, so this is the average price of a share. If the volume counted single
  // shares, a price of 12 would come out as 0.12 and miss the range.
  const sharePrice = turnover / (volume * 100)
  expect(sharePrice).toBeGreaterThan(5)
  expect(sharePrice).toBeLessThan(50)
})
