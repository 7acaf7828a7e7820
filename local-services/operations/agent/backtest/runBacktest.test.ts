// It is 3 March 2026, 10:00 in Shanghai.
import { beforeEach, expect, test, vi } from 'vitest'
import { market } from '#local-services/data/dataService.testing.ts'
import { MarketDataFacade } from '#market-data/facade/MarketDataFacade.ts'
import { connectDataService, listedStock } from '#market-data/dataService.testing.ts'
import { calcPresetRangeDates } from '#pine/backtest/backtestRanges.ts'
import { runBacktest as runInStudio } from '#scripts/run/runBacktest.ts'
import type { BacktestSettings } from '#scripts/run/BacktestReport.ts'
import { loadRunBars } from '#scripts/run/loadRunBars.ts'
import { provideFinancialReaders } from '#scripts/run/requests/loadPineFinancialData.ts'
import { AnsweringWorker } from '#scripts/runtime/pool/FakeScriptWorker.testing.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { runBacktest, type BacktestRequest } from './runBacktest.ts'

const SYMBOL = '600519.SH'

// The studio's side of the comparison reads its bars through this data service and the financial
// readers. The preference 'none' is the counterpart of the adjustment 'raw' in runForAgent: both
// sides must read the same prices, or no figure would match.
beforeEach(() => {
  connectDataService()
  provideFinancialReaders(MarketDataFacade)
  vi.stubGlobal('Worker', AnsweringWorker)
  useChartPreferencesStore.setState({ klineAdjust: 'none' })
})

/**
 * One reading of the clock serves as both nowMs and adjustedToMs. The overrides are spread last
 * and replace whole fields, so a test that passes settings loses the default range of a year
 * unless it names one. This calls runBacktest and not replyTo, so an exception of the engine
 * breaks the test and does not come back as a failure of the type 'runtime'.
 */
function runForAgent(code: string, request: Partial<BacktestRequest> = {}) {
  const nowMs = Date.now()
  return runBacktest({
    seed: market.seed,
    instrumentId: 'cn.stock.sse.600519',
    interval: '1d',
    adjustment: 'raw',
    settings: { range: '1y' },
    code,
    libraries: [],
    nowMs,
    adjustedToMs: nowMs,
    ...request,
  })
}

/**
 * Begins with a line break, so that it can directly follow a strategy() declaration. The id "L" is
 * the one that the stop of the comparison below exits from.
 */
const CROSSES = `
fast = ta.sma(close, 5)
slow = ta.sma(close, 20)
if ta.crossover(fast, slow)
    strategy.entry("L", strategy.long)
if ta.crossunder(fast, slow)
    strategy.entry("S", strategy.short)`

// Each row names only what differs. The keys filter, financial and stop add code to the script,
// own replaces the settings, and of replaces the instrument. A filter on syminfo.tickerid makes
// the agent read other timeframes of the same instrument, while one on "000300.SH" goes through
// the lookup of a foreign symbol.
test.each([
  {
    name: 'orders of half the equity',
    interval: '1d',
    range: '1y',
    head: 'initial_capital = 1e6, default_qty_type = strategy.percent_of_equity, default_qty_value = 50',
  },
  { name: 'orders of the default size', interval: '1h', range: '3m', head: 'commission_value = 0.1' },
  { name: 'stops within a bar', interval: '15m', range: '1mo', head: 'use_bar_magnifier = true', stop: true },
  { name: 'weeks of an index', interval: '1d', range: '3y', head: 'slippage = 2', filter: '"000300.SH", "W"' },
  {
    name: 'the growth of a company',
    interval: '1d',
    range: '3y',
    head: 'slippage = 2',
    financial: '"REVENUE_ONE_YEAR_GROWTH"',
  },
  {
    name: "the user's own settings",
    interval: '1d',
    range: '3y',
    head: 'initial_capital = 1e6',
    own: {
      backtestConfig: { initialCapital: 200_000, commission: 0.002, processOrdersOnClose: true, positionSizePct: 0.5 },
      explicitFields: ['initialCapital', 'commission', 'processOrdersOnClose', 'positionSizePct'],
      tradeDirection: 'long_only',
    },
  },
  { name: 'its own weeks', interval: '1d', range: '1y', head: 'slippage = 2', filter: 'syminfo.tickerid, "W"' },
  { name: 'its own days', interval: '15m', range: '1mo', head: 'slippage = 2', filter: 'syminfo.tickerid, "D"' },
  { name: 'days of an index', interval: '15m', range: '1mo', head: 'slippage = 2', filter: '"000300.SH", "D"' },
  { name: 'a currency', interval: '15m', range: '1mo', head: 'slippage = 2', of: 'EUR/USD' },
  { name: 'the last days of an index abroad', interval: '1m', range: '5d', head: 'slippage = 2', of: 'JPN225' },
] as const)('the agent and the studio report the same of $name', async ({ interval, range, head, ...extras }) => {
  // One percent below the average entry price: a long position entered at 100 leaves at 99.
  const stop = 'stop' in extras ? '\nstrategy.exit("X", "L", stop = strategy.position_avg_price * 0.99)' : ''
  // The requested value stays the same on the run's bars until a new one arrives. So the
  // comparison with longer[1] holds only on a bar where the average has just come in lower.
  const filter =
    'filter' in extras
      ? `\nlonger = request.security(${extras.filter}, ta.ema(close, 60))\nif longer < longer[1]\n    strategy.close_all()`
      : ''
  // The words request.financial in the source are what makes the agent read the company's books
  // before the run.
  const growth =
    'financial' in extras
      ? `\nif request.financial(syminfo.tickerid, ${extras.financial}, "FQ") < 10\n    strategy.close_all()`
      : ''
  const code = `//@version=6\nstrategy("S", ${head})${CROSSES}${stop}${filter}${growth}`
  const symbol = listedStock(('of' in extras && extras.of) || SYMBOL)
  const { start: startDate, end: endDate } = calcPresetRangeDates(range, symbol)!
  const loaded = await loadRunBars({ symbol, timeframe: interval, window: { range, startDate, endDate } })
  if (!loaded.ok) throw new Error(loaded.message)
  const settings: BacktestSettings = {
    backtestConfig: {},
    explicitFields: [],
    tradeDirection: 'both',
    ...('own' in extras && extras.own),
  }
  const studio = await runInStudio({ code, bars: loaded.bars, settings })
  if (!studio.ok) throw new Error(studio.message)

  // The agent gets the range without the dates that the studio was given, so it has to arrive at
  // the same window by itself.
  const reply = runForAgent(code, {
    instrumentId: symbol.instrumentId!,
    interval,
    settings: { ...settings, range, explicitFields: [...settings.explicitFields!] },
  })
  if (!('report' in reply)) throw new Error(JSON.stringify(reply))
  const { metrics, trades, equity, time } = reply.report
  // Compared first, because a different window would change all the figures after it.
  expect(time).toEqual(studio.report.candles.time.slice())
  expect(metrics).toEqual(studio.report.metrics)
  expect(trades).toEqual(studio.report.trades)
  expect(equity).toEqual(studio.report.equity)
  // Two empty reports would be equal too, and prove nothing.
  expect(trades.length).toBeGreaterThan(2)
})

test("a strategy on ChanLun trades by the user's own settings of it", () => {
  const code = `//@version=6
strategy("S")
if chanlun.biDirection > 0
    strategy.entry("L", strategy.long)
if chanlun.biDirection < 0
    strategy.close("L")`
  const tradesOf = (chanLunParams: BacktestRequest['chanLunParams']) => {
    const reply = runForAgent(code, { chanLunParams })
    return 'report' in reply ? reply.report.trades.length : 0
  }
  // Strictly more trades show that the settings reach the engine and change what the script reads.
  expect(tradesOf({ biProfile: 'aggressive' })).toBeGreaterThan(tradesOf({}))
})

// With 1000 units on a capital of 1000, a move of 1 against the position loses 1 × 1000, which is
// everything. The weekly close is read with lookahead and without an offset, so days early in a
// week see its end. The unknown ta.foo doesn't stop the run; its repeated warnings are reduced to
// one.
test('a run that knows the future, loses everything and calls what there is not is doubted', () => {
  const reply = runForAgent(`//@version=6
strategy("S", initial_capital = 1000, default_qty_type = strategy.fixed, default_qty_value = 1000)
week = request.security(syminfo.tickerid, "W", close, lookahead = barmerge.lookahead_on)
plot(ta.foo(close))
if week < close
    strategy.entry("L", strategy.long)
if week > close
    strategy.entry("S", strategy.short)`)
  const doubts = 'report' in reply ? reply.report.doubts : reply
  expect(doubts).toEqual({
    looksAhead: true,
    capitalLostMs: expect.any(Number),
    engineWarnings: [expect.stringContaining('ta.foo')],
  })
})

// An order is worth a tenth of the equity, so 10,000 gives orders of 1,000, which is less than one
// lot costs here.
test('a strategy whose orders stay below one lot tells the capital that it would take', () => {
  const head = 'initial_capital = CAPITAL, default_qty_type = strategy.percent_of_equity, default_qty_value = 10'
  const run = (capital: number) => {
    const reply = runForAgent(`//@version=6\nstrategy("S", ${head.replace('CAPITAL', String(capital))})${CROSSES}`)
    return 'report' in reply ? { trades: reply.report.trades.length, ...reply.report.doubts } : reply
  }
  // The default of 0 makes isMore false when the report names no capital.
  const { trades, capitalNeeded = 0 } = run(10_000) as { trades: number; capitalNeeded?: number }
  expect({ trades, isMore: capitalNeeded > 10_000 }).toEqual({ trades: 0, isMore: true })
  // Expecting a number of trades rules out a reply with failures, which has no such field.
  expect(run(2 * capitalNeeded)).toMatchObject({ trades: expect.any(Number), engineWarnings: [] })
  expect(run(2 * capitalNeeded)).not.toHaveProperty('capitalNeeded')
})

// The agent validates the script first, then runs it, and looks at missing series before the
// engine's own errors. An unknown symbol therefore counts as 'data', whatever else the engine
// reports.
test.each([
  { code: 'if (close', type: 'parse' },
  { code: 'x = request.security("NOSUCH.XX", "D", close)', type: 'data' },
  { code: 'runtime.error("Enough")', type: 'runtime' },
])('"$code" ends in an error of the type $type', ({ code, type }) => {
  const reply = runForAgent(
    `//@version=6\nstrategy("S")\n${code}\nif close > open\n    strategy.entry("L", strategy.long)`,
  )
  expect('failures' in reply && reply.failures[0]).toMatchObject({ type })
})

// An index has no company books, so a run that needs them ends in a 'data' failure. Both runs are
// offered the library Books, but only the second imports it. The import alone is enough, as
// growth() is never called.
test('only the libraries that a script imports count', () => {
  const financial = { title: 'Books', code: 'library("Books")\nexport growth() => request.financial("", "EPS", "FQ")' }
  const code = `//@version=6\nimport me/MathUtils/1 as m\nstrategy("S")${CROSSES}`
  const index = market.catalogueAt(Date.now()).findBySymbol('000300.SH')!
  const run = (source: string) => runForAgent(source, { instrumentId: index.instrumentId, libraries: [financial] })
  expect('report' in run(code)).toBe(true)
  expect(run(code.replace('MathUtils', 'Books'))).toMatchObject({ failures: [{ type: 'data' }] })
})

// The script runs without errors but leaves no strategy output. Only a request with the purpose
// 'draft' would accept that.
test('an indicator is no strategy', () => {
  expect(runForAgent('//@version=6\nindicator("I")\nplot(close)')).toMatchObject({ failures: [{ type: 'backtest' }] })
})
