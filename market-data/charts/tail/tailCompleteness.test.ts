/*
 * Checks how a chart of days or longer notices that it lacks the quote's period, and what fills
 * the hole. The first tests call the check and the builder directly, with made-up quotes and one
 * fixed evening as the present. The last group opens whole charts on the simulated service and
 * shortens its replies, so that the tail read, the bar from the quote and the later replacement
 * follow each other as they do in the page.
 */
import { describe, expect, test } from 'vitest'
import { adjustBackwardBy, openCharts, sessionOf, SETTLE_MS } from '#market-data/charts/charts.testing.ts'
import { beijing, figuresOf, marketBars, pass } from '#market-data/dataService.testing.ts'
import { ingestQuote, selectQuote } from '#market-data/quotes/quotesStore.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { BarsResponseV3 } from '#packages/core/wire/bars.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { barAt, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { buildProvisionalDailyBar, checkTailPeriodCompleteness, type TailQuote } from './tailCompleteness.ts'

const at = (time: string) => beijing(`${time}:00`)
const EVENING = beijing('03-03 20:00:07')
const SHARE: StockInfo = { code: '600519', name: '', market: 'SH', type: 'stock' }
const HK_SHARE: StockInfo = { code: '00700', name: '', market: 'HK', type: 'stock' }
const GOLD: StockInfo = { code: 'AU9999.SHF', name: '', market: 'FUTURES', type: 'futures' }

/**
 * The price of 12 lies above the high of 11 on purpose, so that a bar built from this quote has to
 * widen its range.
 */
function quoteAt(time: string, figures: Partial<TailQuote> = {}): TailQuote {
  const day = { price: 12, open: 10, high: 11, low: 9, volume: 100, turnover: 1000 }
  return { time: at(time), ...day, usableForBar: true, ...figures }
}

// The quote of 22:00 on 03-02 already belongs to the futures trading day 03-03, so a bar of 03-02
// is a day behind, while 01:00 on 03-03 falls in that same day. The US stock is behind by days and
// still yields null, because its market is not checked. Minutes are neither a day nor a calendar
// period, so they are not checked either.
test.each([
  { name: 'a whole chart', bar: '03-03', quoted: '03-03 15:00', finding: null },
  { name: 'a missing day', bar: '03-02', quoted: '03-03 15:00', finding: 'missing-day' },
  { name: 'a quote from the future', bar: '03-02', quoted: '03-04 15:00', finding: null },
  { name: 'the same week', timeframe: '1w', bar: '03-02', quoted: '03-03 15:00', finding: null },
  { name: 'a missing month', timeframe: '1mo', bar: '02-01', quoted: '03-03 15:00', finding: 'missing-period' },
  { name: 'minutes', timeframe: '5m', bar: '03-02', quoted: '03-03 15:00', finding: null },
  { name: 'a futures night', symbol: GOLD, bar: '03-02', quoted: '03-02 22:00', finding: 'missing-day' },
  { name: 'a futures night with its bar', symbol: GOLD, bar: '03-03', quoted: '03-03 01:00', finding: null },
  { name: 'a US stock', symbol: usStock('AAPL'), bar: '02-26', quoted: '03-03 05:00', finding: null },
])('the check of $name finds $finding', ({ symbol = SHARE, timeframe = '1d', bar, quoted, finding }) => {
  const candles = [barAt(at(`${bar} 00:00`))]
  expect(checkTailPeriodCompleteness({ candles, timeframe, symbol, quote: quoteAt(quoted), now: EVENING })).toBe(
    finding,
  )
})

describe('a daily bar from a quote', () => {
  const build = (symbol: StockInfo, quote: TailQuote) => buildProvisionalDailyBar({ symbol, quote, now: EVENING })

  test('spans its price, and has no volume for an index', () => {
    const bar = build({ ...SHARE, code: '000001', type: 'index' }, quoteAt('03-03 15:00'))
    expect(bar).toMatchObject({ time: at('03-03 00:00'), open: 10, high: 12, low: 9, close: 12, volume: 0 })
    expect(bar).not.toHaveProperty('turnover')
  })

  // At 14:50 the quote is ten minutes short of the close, beyond the tolerance of three, and the
  // evening is past that close. The auction quote is refused for another reason: 09:25 comes
  // before the day's first trading window. A Sunday has no window at all.
  test.each([
    { name: 'taken long before the close', quote: quoteAt('03-03 14:50') },
    { name: 'taken an hour before Hong Kong’s close', symbol: HK_SHARE, quote: quoteAt('03-03 15:00') },
    { name: 'of the opening auction', quote: quoteAt('03-04 09:25') },
    { name: 'stamped on a Sunday', quote: quoteAt('03-01 15:00') },
    { name: 'without a trade', quote: quoteAt('03-03 15:00', { turnover: 0 }) },
    { name: 'in doubt', quote: quoteAt('03-03 15:00', { usableForBar: false }) },
    { name: 'of a future', symbol: GOLD, quote: quoteAt('03-03 15:00') },
  ])('is not built from one $name', ({ symbol = SHARE, quote }) => {
    expect(build(symbol, quote)).toBeNull()
  })
})

describe('after the close', () => {
  // A tail refresh asks for at least ten bars, and for exactly ten while no more than five are
  // missing. The limit thus tells it from the first page.
  const isTailRead = (query: Record<string, string>) => query['limit'] === '10'

  function dropLastBar({ bars, series }: BarsResponseV3): void {
    // Both completeness marks move back with the bar, so the reply does not itself announce that a
    // day is missing.
    bars.pop()
    series.complete_through_ms = series.expected_complete_through_ms = bars.at(-1)!.end_ms
  }

  test('a day that the service lacks is read once more, built from the quote, and replaced by the real one', async () => {
    const { stock, network, barReads, readsAfter } = await openCharts({
      nowMs: EVENING,
      timeframe: '1d',
      rewrite: dropLastBar,
    })
    const lastBar = () => sessionOf().candles.at(-1)!
    expect(barReads().filter(isTailRead)).toHaveLength(1)
    expect(lastBar()._factOrigin).toBe('quote-snapshot')
    expect([figuresOf(lastBar())]).toEqual(marketBars(stock, '1d', 1))

    const quote = selectQuote(stock)!
    // The time has to advance too, because a bar built from a quote counts as outdated only when
    // the quote is newer than the bar's `_factUpdatedAt`.
    const later = {
      ...quote,
      price: quote.high! + 1,
      timestamp: quote.timestamp! + 5000,
      revision: quote.revision! + 1,
    }
    // The newer quote updates the bar in place. Two minutes without a read show that the missing
    // day is not asked for again.
    expect(await readsAfter(() => ingestQuote(later), 2 * MINUTE_MS)).toEqual([])
    expect(lastBar().close).toBe(later.price)

    network.rewrite = undefined
    workspace().triggerForceRefresh()
    await pass(SETTLE_MS)
    expect(lastBar()._factOrigin).toBe('simulation')
  })

  test('the day’s bar on a backward-adjusted chart is scaled like the others', async () => {
    useChartPreferencesStore.getState().setKlineAdjust('hfq')
    // The last bar is dropped before the scaling, so the day's bar can only come from the quote,
    // whose price is unscaled. A close of ten times that price proves that the factor was applied
    // to it.
    const rewrite = (reply: BarsResponseV3) => [dropLastBar, adjustBackwardBy(10)].forEach((change) => change(reply))
    const { stock } = await openCharts({ nowMs: EVENING, timeframe: '1d', rewrite })
    expect(sessionOf().candles.at(-1)!.close).toBeCloseTo(10 * selectQuote(stock)!.price)
  })

  test('a missing week is read once more, and never built', async () => {
    const { barReads } = await openCharts({ nowMs: EVENING, timeframe: '1w', rewrite: dropLastBar })
    await pass(50_000)
    expect(barReads().filter(isTailRead)).toHaveLength(1)
    // The last bar still starts before Monday 03-02, so the current week stays absent. Only a
    // daily bar can be built from a quote.
    expect(sessionOf().candles.at(-1)!.time).toBeLessThan(at('03-02 00:00'))
  })
})
