// Both halves of a run, from the real data service to the report. It is 3 March 2026, 10:00 in Shanghai.
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { readText, t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { toScriptDrawing } from '#chart/host/scripts/ChartScriptOutputs.ts'
import type { SeriesKnowledge } from '#chart/host/scripts/chartSeriesKnowledge.ts'
import { PlacedBatch } from '#chart/indicators/scripts/PlacedBatch.ts'
import { market } from '#local-services/data/dataService.testing.ts'
import { findFills } from '#local-services/operations/alerts/evaluation/findFills.ts'
import { beijing, connectDataService, listedStock, marketBars, within } from '#market-data/dataService.testing.ts'
import { MarketDataFacade } from '#market-data/facade/MarketDataFacade.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { startFresh } from '#packages/core/lifetime/startFresh.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import { EMPTY_SCRIPT_BATCH } from '#packages/core/scripts/ScriptOutputBatch.ts'
import type { BarsResponseV3 } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { BacktestWindow } from '#pine/backtest/backtestRanges.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { quickRunScript } from '#scripts/runtime/ChartBridge.ts'
import { AnsweringWorker } from '#scripts/runtime/pool/FakeScriptWorker.testing.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { diagnoseZeroTrades } from './diagnoseZeroTrades.ts'
import { loadScriptRunOptions } from './loadScriptRunOptions.ts'
import { loadRunBars, type RunBarsRequest } from './loadRunBars.ts'
import { provideFinancialReaders } from './requests/loadPineFinancialData.ts'
import { runBacktest, type BacktestRequest } from './runBacktest.ts'
import { windowCandlesOf, type RunNotice } from './RunBars.ts'
import { toBacktestChartOutput } from './toBacktestChartOutput.ts'

const LIMIT_MS = 30_000
/**
 * The window unless a test asks for another. For the Shanghai share it has 23 daily bars, which
 * follow 500 bars of warm-up, so a script sees 523.
 */
const DECEMBER: BacktestWindow = { range: 'custom', startDate: '2025-12-01', endDate: '2025-12-31' }
/**
 * Placed on each bar, but by default only one entry in a direction is held, so it gives a single
 * trade.
 */
const HOLD = 'strategy.entry("L", strategy.long, 1)'

/**
 * Replaced by the test that starts afresh halfway, so tests should read it anew and not keep a
 * copy.
 */
let service: ReturnType<typeof connectDataService>

// The language is set first, since several tests compare English texts.
beforeEach(async () => {
  await speak('en')
  service = connectDataService()
  vi.stubGlobal('Worker', AnsweringWorker)
})

/**
 * Gives back the outcome as it is, so that a test can look at a refusal. `barsFor` throws on one
 * instead.
 */
function load(request: Partial<RunBarsRequest> = {}) {
  return within(
    LIMIT_MS,
    loadRunBars({ symbol: listedStock('600519.SH'), timeframe: '1d', window: DECEMBER, ...request }),
  )
}

async function barsFor(request?: Partial<RunBarsRequest>) {
  const loaded = await load(request)
  if (!loaded.ok) throw new Error(loaded.message)
  return loaded.bars
}

/**
 * The request is spread last, so its settings replace the default ones as a whole.
 */
async function run(code: string, request: Partial<BacktestRequest> = {}) {
  const bars = request.bars ?? (await barsFor())
  return within(
    LIMIT_MS,
    runBacktest({ code, bars, settings: { backtestConfig: {}, tradeDirection: 'both' }, ...request }),
  )
}

/**
 * For tests that need a report. A run that ends without one throws its own message, which says
 * more than a failed comparison.
 */
async function finished(code: string, request?: Partial<BacktestRequest>) {
  const outcome = await run(code, request)
  if (!outcome.ok) throw new Error(outcome.message)
  return outcome
}

test.each(['600519.SH', 'BTC/USDT', 'RB9999.SHF'])(
  'a strategy trades %s alike in the studio, on the chart and in an alert',
  async (displaySymbol) => {
    // Enters once, from 10 December on, since any open or closed trade keeps it from entering
    // again. The trade ends when it has won or lost more than 500.
    const code = `strategy("S", default_qty_type=strategy.percent_of_equity, default_qty_value=50, initial_capital=1e5)
      if time >= ${Date.UTC(2025, 11, 10)} and strategy.opentrades + strategy.closedtrades == 0
        strategy.entry("L", strategy.long)
      // How soon that much is won or lost depends on the size of the trade, which alerts don't tell.
      if math.abs(strategy.openprofit) > 500
        strategy.close("L")`
    // Reaches to the day before today, so that the studio has the closed bars up to now, as the
    // alert does.
    const bars = await barsFor({ symbol: listedStock(displaySymbol), window: { ...DECEMBER, endDate: '2026-03-02' } })
    const { scriptResult } = await finished(code, { bars })
    const { options } = await loadScriptRunOptions({ ...bars, code })
    const onChart = await within(LIMIT_MS, quickRunScript(code, bars.candles, { engineConfig: options }))
    // The alert gets no candles, only the seed of the market and the instrument, so it has to find
    // the same bars by itself.
    const inAlert = findFills({
      seed: market.seed,
      instrumentId: bars.symbol.instrumentId!,
      timeframe: '1d',
      code,
      storedAtMs: Date.now(),
      atMs: Date.now(),
      sinceBarMs: 0,
    })
    const fillsOf = ({ strategyRuntimeOutput }: PineScriptResult) =>
      strategyRuntimeOutput!.fills.map(({ time, price, qty }) => ({ time, price, qty }))
    const fills = fillsOf(scriptResult)
    // One entry and one exit. Without this check, two empty lists would pass for equal.
    expect(fills).toHaveLength(2)
    expect(fillsOf(onChart)).toEqual(fills)
    expect(inAlert).toMatchObject({ fills: fills.map(({ time, price }) => ({ time, price })) })
  },
)

describe('the bars of a run', () => {
  test.each(['America/Los_Angeles', 'Pacific/Auckland'])('are those of the instrument’s dates in %s', async (zone) => {
    // The zone of the machine, which must not shift the dates. It is put back as soon as the bars
    // are there, also when the load fails.
    vi.stubEnv('TZ', zone)
    const bars = await barsFor().finally(() => vi.unstubAllEnvs())
    const { time } = windowCandlesOf(bars)
    // A day begins in Shanghai at 16:00 UTC of the day before, so 1 December is 30 November,
    // 16:00. Months count from 0 here.
    expect([time[0], time.at(-1)]).toEqual([Date.UTC(2025, 10, 30, 16), Date.UTC(2025, 11, 30, 16)])
    expect(bars).toMatchObject({ warmupCount: 500, notices: [], dataMeta: { rangeResolution: 'exact' } })
  })

  test('end before the forming bar, and in a replay at the last revealed one', async () => {
    const window = { range: '1y', startDate: '2025-03-03', endDate: '2026-03-03' } as const
    // At 10:00 on 3 March, that day's bar is still forming, so the run ends on the 2nd.
    expect((await barsFor({ window })).dataMeta.effectiveEndDate).toBe('2026-03-02')
    // The last revealed bar begins at midnight of 14 June in Shanghai. The whole year moves back
    // with it, and not just its end.
    const { dataMeta } = await barsFor({ window, lastBarTime: Date.UTC(2024, 5, 13, 16) })
    expect(dataMeta).toMatchObject({ effectiveStartDate: '2023-06-15', effectiveEndDate: '2024-06-14' })
  })

  test('of an exact window have no warm-up', async () => {
    const exactWindow = { startMs: beijing('03-02 10:00:00'), endMs: beijing('03-02 10:30:00') }
    // Both ends belong to the window: 10:00, 10:05 and so on to 10:30 are seven bars.
    expect(await barsFor({ timeframe: '5m', exactWindow })).toMatchObject({ warmupCount: 0, candles: { length: 7 } })
  })

  test('are cached for each adjustment, until another bar closes, and only when they are final', async () => {
    // Counts the requests for bars that a single load makes, so 0 means that the cache had them.
    const fetchesOf = async (request?: Partial<RunBarsRequest>) => {
      const before = service.requestsTo(DATA_ROUTES.bars).length
      await barsFor(request)
      return service.requestsTo(DATA_ROUTES.bars).length - before
    }
    const minutes = {
      timeframe: '1m',
      window: { range: '1d', startDate: '2026-03-02', endDate: '2026-03-03' },
    } as const
    // The elements are worked out from left to right, so the first load fills the cache for the
    // second.
    const twice = async (request?: Partial<RunBarsRequest>) => [await fetchesOf(request), await fetchesOf(request)]
    expect(await twice()).toEqual([1, 0])
    // Another adjustment means other prices, so the bars cached a moment ago must not serve it.
    useChartPreferencesStore.setState({ klineAdjust: 'hfq' })
    expect(await twice()).toEqual([1, 0])

    expect(await twice(minutes)).toEqual([1, 0])
    vi.setSystemTime(beijing('03-03 10:01:07'))
    // A minute later another bar has closed, so the cache no longer fits. The new last bar is
    // provisional, which keeps the answer out of the cache, and the second load asks again.
    service.rewriteBars(({ bars }) => void (bars.at(-1)!.state = 'provisional'))
    expect(await twice(minutes)).toEqual([1, 1])
  })

  test('may start later than asked where the instrument is younger', async () => {
    const { dataMeta } = await barsFor({ window: { ...DECEMBER, startDate: '1980-01-01' } })
    // Clamped means that there was nothing older to be had, which differs from a history that was
    // cut off.
    expect(dataMeta).toMatchObject({ rangeResolution: 'clamped', historyTruncated: false })
  })

  const changeSeries = (series: Partial<BarsResponseV3['series']>) => (reply: BarsResponseV3) =>
    void Object.assign(reply.series, series)

  // A series that is warming, or complete only to a day before the window, gives no bars at all.
  // One that is merely partial or stale can be used, with a notice. The change is applied to the
  // service's replies before the load.
  test.each([
    ['warming', changeSeries({ quality: 'warming' }), { reason: 'blocked' }],
    [
      'complete only up to November',
      changeSeries({ quality: 'partial', complete_through_ms: Date.UTC(2025, 10) }),
      { reason: 'blocked' },
    ],
    ['partial', changeSeries({ quality: 'partial' }), { bars: { notices: [{ kind: 'seriesQuality' }] } }],
    ['stale', changeSeries({ quality: 'stale' }), { bars: { notices: [{ kind: 'seriesQuality' }] } }],
    [
      'cut short',
      (reply: BarsResponseV3) => {
        // Leaves one bar in each reply and claims that older ones exist, so the start of the
        // window isn't reached.
        reply.bars = reply.bars.slice(-1)
        Object.assign(reply.series, { has_more: true, next_before_ms: reply.bars[0]!.start_ms })
      },
      { reason: 'truncated' },
    ],
  ])('that are %s give no clean report', async (_, change, outcome) => {
    service.rewriteBars(change)
    expect(await load()).toMatchObject(outcome)
  })

  test('are the chart’s closed ones, with a notice, when the service is out of reach, unless their prices are adjusted otherwise', async () => {
    const candles = toBarColumns(marketBars(listedStock('600519.SH'), '1d', 100))
    // Reaches to today, so that the forming bar is among the chart's candles and has to be taken
    // off.
    const window = { ...DECEMBER, endDate: '2026-03-03' }
    service.cutNetwork()
    expect(await load({ window })).toMatchObject({ reason: 'failed' })
    // The chart's candles can step in only if their prices are adjusted like those of the run.
    // Here `hfq` is refused, and `qfq` is accepted below.
    expect(await load({ window, chartFallback: { candles, adjustment: 'hfq' } })).toMatchObject({
      reason: 'failed',
      message: t('scriptStudio.execAnalysis.backfillUnavailable'),
    })
    expect(await barsFor({ window, chartFallback: { candles, adjustment: 'qfq' } })).toMatchObject({
      notices: [{ kind: 'chartFallback' }],
      dataMeta: { realtimeTailRemoved: true, effectiveEndDate: '2026-03-02' },
    })
  })
})

describe('a backtest', () => {
  // The last value of each plot, with the strategy's declaration put before the code.
  const lastPlotted = async (code: string, request?: Partial<BacktestRequest>) =>
    (await finished(`strategy("T")\n${code}`, request)).scriptResult.plots.map(({ values }) => values.at(-1))

  test('trades only in its window, and names the settings that it used', async () => {
    // Only the capital is marked as set by the user, so it beats the script's 7, while the
    // slippage of 9 gives way to the script's 2.
    const settings = {
      backtestConfig: { initialCapital: 50_000, slippage: 9 },
      explicitFields: ['initialCapital'],
      tradeDirection: 'long_only',
    } as const
    const { report } = await finished(`strategy("T", initial_capital = 7, slippage = 2, currency = "USD")\n${HOLD}`, {
      settings,
    })
    // Bars are counted from the start of the window. The order of bar 0 fills on bar 1, and the
    // trade ends on bar 22, the last of 23.
    expect(report).toMatchObject({
      trades: [{ entryBar: 1, exitBar: 22 }],
      config: { initialCapital: 50_000, slippage: 2, allowShort: false },
      notices: [{ kind: 'unsupportedParams' }],
    })
    expect(report.equity[0]).toBe(50_000)
  })

  // Bar 510 is the eleventh of the window, after 500 of warm-up, so the error comes when a trade
  // is already open. The signal of the last row is aborted before the run begins.
  test.each([
    ['scriptError', `strategy("T")\n${HOLD}\nif bar_index == 510\n    runtime.error("late")`, undefined],
    ['notAStrategy', 'indicator("T")\nplot(close)', undefined],
    ['cancelled', `strategy("T")\n${HOLD}`, AbortSignal.abort()],
  ])('that ends as %s has no report', async (reason, code, signal) => {
    expect(await run(code, { signal })).toMatchObject({ ok: false, reason })
  })

  test('reads other symbols as they had closed, and names one that is missing', async () => {
    // The close of the last daily bar that begins before the given time. Shanghai's 31 December
    // begins on the 30th at 16:00 UTC, so midnight UTC of the 31st still includes it.
    const closeOn = (symbol: string, beforeMs: number) => marketBars(listedStock(symbol), '1d', 1, beforeMs)[0]!.close
    // The first two are spellings of one share and must give the same close. The last one doesn't
    // exist, so its plot is NaN and the run still finishes.
    const requests = ['600589.SH', 'SSE:600589', 'AAPL', 'NOWHERE'].map(
      (text) => `plot(request.security("${text}", "D", close))`,
    )
    const { report, scriptResult } = await finished(`strategy("T")\n${requests.join('\n')}`)
    const bank = closeOn('600589.SH', Date.UTC(2025, 11, 31))
    // When Shanghai closes on the 31st, New York has last closed on the 30th.
    const expected = [bank, bank, closeOn('AAPL', Date.UTC(2025, 11, 30, 23)), NaN]
    expect(scriptResult.plots.map(({ values }) => values.at(-1))).toEqual(expected)
    const [{ kind, message }] = report.notices as [RunNotice]
    expect({ kind, message: readText(message) }).toEqual({
      kind: 'otherSymbols',
      message: expect.stringContaining('No bars for NOWHERE'),
    })
  })

  // Each row names the kinds of notice in full, so an extra one fails too. The script's own
  // warning is none of them.
  test.each([
    ['an unknown function', 'if not ta.nothing(close)\n    ' + HOLD, ['engineWarning']],
    ['a request that can’t be worked out', 'plot(request.security("", "W", ta.tsi(close, 5, 9)))', ['engineWarning']],
    ['the script’s own warning', 'log.warning("Mine")', []],
    [
      'an account without equity',
      'strategy.entry("E", bar_index % 2 == 0 ? strategy.long : strategy.short, 100000)',
      ['capitalLost'],
    ],
  ])('with %s gets the notices it should', async (_, code, kinds) => {
    const { notices } = (await finished(`strategy("T")\n${code}`)).report
    expect(notices.map(({ kind }) => kind)).toEqual(kinds)
    // The messages are functions and read the language when they are called. The same report
    // therefore has to turn Chinese after the switch below, without another run.
    const areInChinese = () => notices.map(({ message }) => /\p{Script=Han}/u.test(readText(message)))
    expect(areInChinese()).toEqual(kinds.map(() => false))
    await speak('zh-CN')
    expect(areInChinese()).toEqual(kinds.map(() => true))
  })

  test('hands a peeking script no bar after its window, and warns of it', async () => {
    const code = 'strategy("T")\nplot(request.security("600589.SH", "W", close, lookahead = barmerge.lookahead_on))'
    const { report, scriptResult } = await finished(code)
    // The last day that is known when the window ends on 23 December, a Tuesday.
    const [lastKnown] = marketBars(listedStock('600589.SH'), '1d', 1, Date.UTC(2025, 11, 23))
    const short = await finished(code, { bars: await barsFor({ window: { ...DECEMBER, endDate: '2025-12-23' } }) })
    expect(short.scriptResult.plots[0]!.values.at(-1)).toBe(lastKnown!.close)
    // The same bar in the longer run already shows its week's final close, as lookahead allows. In
    // the short run, the week ends with Tuesday's close.
    expect(scriptResult.plots[0]!.values[short.scriptResult.plots[0]!.values.length - 1]).not.toBe(lastKnown!.close)
    expect(report).toMatchObject({ hasUnsafeLookahead: true, notices: [{ kind: 'lookahead' }] })
  })

  test('fills as before up to a day after which all bars have changed', async () => {
    // The side of each order depends on the chart's bars, a Hong Kong share and a weekly series,
    // so a later change that leaks in through any of them can turn a fill around.
    const code = `strategy("T")
other = request.security("00700.HK", "D", close > close[1])
weekly = request.security("600589.SH", "W", close > open)
strategy.entry("E", (other != weekly) == (close > open) ? strategy.long : strategy.short, 1)`
    // Midnight in Shanghai, when 17 December begins.
    const changeMs = Date.UTC(2025, 11, 16, 16)
    const fills = async () => (await finished(code)).report.signals
    const before = await fills()
    // Drops what was kept from the first run. Without it, the second could be served with the old
    // bars and would prove nothing.
    startFresh()
    service = connectDataService()
    service.rewriteBars(({ bars }) => {
      // Swapping open and close turns a rising bar into a falling one and keeps both within its
      // high and low.
      for (const bar of bars) if (bar.start_ms >= changeMs) [bar.open, bar.close] = [bar.close, bar.open]
    })
    const after = await fills()
    const early = (signals: typeof before) => signals.filter(({ time }) => time < changeMs)
    // Makes sure that there are fills to compare before the change.
    expect(early(after).length).toBeGreaterThan(2)
    expect(early(after)).toEqual(early(before))
    // Shows that the changed bars did reach the run.
    expect(after).not.toEqual(before)
  })

  test('joins its own bars where older ones of a longer timeframe can’t be read, and says so', async () => {
    // Loaded before the service begins to fail, so only the request for older bars runs into the
    // fault.
    const bars = await barsFor({ timeframe: '1h' })
    service.faults.add({ kind: 'route', path: DATA_ROUTES.bars, status: 503 })
    const { report, scriptResult } = await finished(
      'strategy("T")\nplot(request.security(syminfo.tickerid, "D", close))',
      { bars },
    )
    // The forming day is joined from the run's hours, so its close is that of the last hour.
    expect(scriptResult.plots[0]!.values.at(-1)).toBe(bars.candles.close.at(-1))
    expect(report.notices.map(({ message }) => readText(message))).toEqual([
      expect.stringContaining('Older 1d bars are incomplete'),
    ])
  })

  test('gets the lower timeframe that it requests, and a saved library', async () => {
    const code = 'library("Tools")\nexport twice(x) => 2 * x'
    const library = {
      id: 'l',
      title: 'Tools',
      code,
      kind: 'indicator',
      language: 'pine',
      createdAt: 1,
      updatedAt: 1,
    } as const
    useScriptStore.setState({ savedScripts: [library] })
    const count = 'array.size(request.security_lower_tf(syminfo.tickerid, "30", close))'
    // Shanghai trades for four hours a day, which makes 8 bars of 30 minutes, and the library
    // doubles that to 16.
    expect(await lastPlotted(`import me/Tools/1 as tools\nplot(tools.twice(${count}))`)).toEqual([16])
  })

  // Hour 5 in UTC is 13:00 in Shanghai, so the second row loses the morning. Where a day had its
  // high or low then, the remaining bars don't reach it, and the notice says so.
  test.each([
    { name: 'all', fromHour: 0, kinds: [] },
    { name: 'only the afternoon’s', fromHour: 5, kinds: ['lowerTimeframe'] },
  ])('is magnified only through lower bars that reach high and low: $name', async ({ fromHour, kinds }) => {
    // Read before the replies are changed, so the daily bars stay whole and only the lower ones
    // lack hours.
    const bars = await barsFor()
    service.rewriteBars((reply) => {
      reply.bars = reply.bars.filter((bar) => new Date(bar.start_ms).getUTCHours() >= fromHour)
      // Tells the loader that nothing older follows, so it doesn't ask for more pages.
      Object.assign(reply.series, { has_more: false, next_before_ms: null })
    })
    const code =
      'strategy("T", use_bar_magnifier = true)\nstrategy.entry("E", bar_index % 2 == 0 ? strategy.long : strategy.short, 1)'
    const { report } = await finished(code, { bars })
    expect(report.notices.map(({ kind }) => kind)).toEqual(kinds)
  })

  // The run has 523 bars, so one chart is shorter and the other longer. The same bar then has
  // another index in each, and drawings have to be placed by time.
  test.each([50, 900])('stands on its own bars in a chart of the last %i', async (count) => {
    const bars = await barsFor()
    const backtest = await finished(`strategy("T", overlay = true)\nplot(close)\n${HOLD}`, { bars })
    const chartBars = toBarColumns(marketBars(bars.symbol, '1d', count))
    const { output, sourceKnowledge } = toBacktestChartOutput(backtest, bars, 'studio', {} as SeriesKnowledge)
    const markers = new PlacedBatch({ ...EMPTY_SCRIPT_BATCH, ...output.executionArtifacts }, sourceKnowledge!.bars)
    // An index into the chart's bars, not into those of the run.
    const exitBar = markers.on(chartBars).shapes.at(-1)!.barIndex
    expect(chartBars.time[exitBar]).toBe(backtest.report.trades[0]!.exitTime)
    // The plotted closes must land on the same bar as the exit marker.
    const [plot] = toScriptDrawing(output, sourceKnowledge!).placed.on(chartBars).plotOverlays
    expect(plot!.values[exitBar]).toBe(chartBars.close[exitBar])
  })

  test('knows a statement only from its announcement', async () => {
    // One source fails, which must not cost the script the other. The window ends on 31 December:
    // the first statement has no announcement date, the second is announced only in January, and
    // so the one from August counts, with a revenue of 2.
    provideFinancialReaders({
      fetchFinaIndicatorsWithFallback: () => Promise.reject(new Error('down')),
      fetchIncomeStatementsWithFallback: async () => [
        { endDate: '20250930', revenue: 3 },
        { endDate: '20241231', annDate: '20260110', revenue: 4 },
        { endDate: '20250630', fAnnDate: '20250820', revenue: 2 },
      ],
    })
    expect(await lastPlotted('plot(request.financial(syminfo.tickerid, "REVENUE", "FQ"))')).toEqual([2])
  })

  test('shares one read of the statements with the next runs for a minute, also when it fails', async () => {
    // Stands for both readers, so one read of the statements makes two calls.
    const down = vi.fn(() => Promise.reject(new Error('down')))
    provideFinancialReaders({ fetchFinaIndicatorsWithFallback: down, fetchIncomeStatementsWithFallback: down })
    const code = 'strategy("T")\nplot(request.financial(syminfo.tickerid, "REVENUE", "FQ"))'
    // Loaded once, so that all three runs are for the same symbol and differ only in time.
    const bars = await barsFor()
    const nowMs = Date.now()
    const readsAfterRunAt = async (timeMs: number) => {
      vi.setSystemTime(timeMs)
      await finished(code, { bars })
      return down.mock.calls.length
    }
    const counts = [await readsAfterRunAt(nowMs), await readsAfterRunAt(nowMs + 50_000)]
    // The run after 50 seconds shares the first read and adds no call. After 61 seconds the minute
    // is over, and two more calls make 4.
    expect([...counts, await readsAfterRunAt(nowMs + 61_000)]).toEqual([2, 2, 4])
  })

  test('plots the earnings of a company from the day of their report', async () => {
    provideFinancialReaders(MarketDataFacade)
    const bars = await barsFor({ symbol: listedStock('600519.SH') })
    const code = 'strategy("T")\nplot(request.financial(syminfo.tickerid, "EARNINGS_PER_SHARE", "FQ"))'
    const { scriptResult } = await finished(code, { bars })
    const reports = await within(LIMIT_MS, MarketDataFacade.fetchIncomeStatementsWithFallback(bars.symbol))
    const { time } = bars.candles
    const expected = Array.from(time, (timeMs) => {
      // Takes the first match, so it relies on reports that come with the newest first.
      const known = reports.find(({ annDate }) => dayOfDateKey(annDate) <= zonedDay(timeMs, 'Asia/Shanghai'))
      return known?.basicEps
    })
    // The bars with their warm-up span several quarters. Without more than four different values,
    // a constant plot could pass.
    expect(new Set(expected).size).toBeGreaterThan(4)
    expect(Array.from(scriptResult.plots[0]!.values)).toEqual(expected)
  })

  test('without a trade on an index future prices a lot with its point value', async () => {
    const bars = await barsFor({ symbol: listedStock('IF9999.CFX') })
    const code =
      'strategy("T", initial_capital = 100000, default_qty_type = strategy.percent_of_equity, default_qty_value = 50)'
    const { report, scriptResult } = await finished(`${code}\nstrategy.entry("L", strategy.long)`, { bars })
    // A lot costs the close times 300, and only half of the equity may be used. At a close of
    // 4,000, that needs 4,000 × 300 / 0.5 = 2,400,000, far above the 100,000 of the account.
    const needed = Math.ceil((bars.candles.close.at(-1)! * 300) / 0.5).toLocaleString('en-US')
    expect(diagnoseZeroTrades(report, scriptResult.strategyCommands).toastMessage).toContain(needed)
  })

  test('without a trade counts its orders, and names the most frequent refusal first', async () => {
    // Over 523 bars, every fourth from 0 to 520 gives 131 entries and as many exits, and the odd
    // ones give 261 closes. That adds up to the 523 orders in the message.
    const orders = `if bar_index % 4 == 0
    strategy.entry("L", strategy.long, 1)
    strategy.exit("X", "L", limit = 1e9)
if bar_index % 2 == 1
    strategy.close("None")`
    const { report, scriptResult } = await finished(`strategy("T")\n${orders}`)
    // The refusals are put into the report by hand. The rarer one is listed first, so the order in
    // the message has to come from the counts.
    const { logs } = diagnoseZeroTrades(
      {
        ...report,
        interactionStats: {
          ...report.interactionStats,
          entryRejectReasons: {
            ...report.interactionStats.entryRejectReasons,
            risk_position_size: 2,
            pyramiding_limit: 5,
          },
        },
      },
      scriptResult.strategyCommands,
    )
    expect(logs.slice(1, 3).map(({ message }) => readText(message))).toEqual([
      'Orders from the script: 131 entry, 261 close, 131 exit, 523 in all.',
      'Entries rejected: Pyramiding limit reached(5), Maximum position size exceeded(2)',
    ])
  })
})
