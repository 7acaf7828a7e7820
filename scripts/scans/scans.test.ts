// Both scans with the real backtest, pool and engine. The data service and the channel to the worker are fakes.
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { toastStore } from '#app/kit/toast/toastStore.ts'
import { KlineService } from '#market-data/bars/KlineService.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'
import { StrategyCatalog, useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { loadRunBars } from '#scripts/run/loadRunBars.ts'
import { runBacktest } from '#scripts/run/runBacktest.ts'
import { FakeScriptWorker } from '#scripts/runtime/pool/FakeScriptWorker.testing.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { muteLog, TestDevice } from '#state/persistence/storage.testing.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { buildScanApplyConfig, openScanRow } from './openScanRow.ts'
import { CROSS_SCAN_KEY, loadPersistedCrossScan, loadPersistedSingleRank } from './persistedScans.ts'
import { DEFAULT_SCAN_CHOICES, scanBoundOptions, settleScanChoices, type ScanChoices } from './scanChoices.ts'
import {
  crossScanCompositeScore,
  crossScanPositionLine,
  dropOutdatedRows,
  SCAN_SORT_KEYS,
  sortScanRows,
} from './scanResults.ts'
import {
  cancelCrossScan,
  handleTriggerCompute,
  openCrossScan,
  setCrossScanChoices,
  useCrossScan,
} from './useCrossScan.ts'
import { handleRankStrategies, openRank, setRankChoices, useRankScan } from './useRankScan.ts'

const HEAD = '//@version=5\nstrategy("S", default_qty_type=strategy.percent_of_equity, default_qty_value=50)\n'
/**
 * Holds a long position while the signal is true and closes it on the first bar where it is not.
 */
const trading = (signal: string) =>
  `${HEAD}if ${signal}\n    strategy.entry("L", strategy.long)\nelse\n    strategy.close("L")\n`
const follows = (length: number) => trading(`close > ta.sma(close, ${length})`)
/**
 * With lookahead on, the weekly close is known from the week's first bar. The script therefore
 * buys on days that lie below the price at which their week will end.
 */
const PEEKS = trading('request.security(syminfo.tickerid, "W", close, lookahead=barmerge.lookahead_on) > close')
const BROKEN = `${HEAD}plot(1 +* 2)`
/**
 * Half of a capital of 10 is 5, while a share costs roughly 87 to 113. The signals come as in the
 * other scripts, but the money doesn't reach for one lot.
 */
const POOR = follows(5).replace('"S"', '"S", initial_capital=10')
/**
 * Prices stay far above zero, so this one compiles and runs without ever giving a signal.
 */
const IDLE = trading('close < 0')

/**
 * Midnight in the instrument's zone, not in UTC. The dates that the tests expect are read in that
 * zone.
 */
const FIRST_BAR_MS = Date.parse('2023-01-01T00:00+08:00')
const stockOf = (code: string): StockInfo => ({ code, name: `Stock ${code}`, market: 'SH', type: 'stock' })
/**
 * Twelve stocks, 600000 to 600011: two more than the scan of many takes.
 */
const STOCKS = Array.from({ length: 12 }, (_, index) => stockOf(String(600_000 + index)))
const KEYS = STOCKS.map(({ code }) => `${code}.SH`)

const lastToast = () => toastStore.getState().toasts.at(-1)?.title
const rank = () => useRankScan.getState().result
const cross = () => useCrossScan.getState().result
const choose = (choices: Partial<ScanChoices>) => setRankChoices({ ...DEFAULT_SCAN_CHOICES, ...choices })

/**
 * Read afresh at each load, so a test can replace it after the setup, and even change other state
 * from inside it.
 */
let barsOf: (stock: StockInfo) => Candle[]
let postedCount: number
/**
 * Runs in the middle of a scan: a request has been posted, and its answer is still to come.
 */
let onPosted: (() => void) | undefined

class AnsweringWorker extends FakeScriptWorker {
  override postMessage(request: unknown): void {
    super.postMessage(request)
    postedCount++
    onPosted?.()
    // The answer waits for a later task, so whatever `onPosted` changes or queues as a microtask
    // takes effect first. By then the request may be gone, hence the check.
    setTimeout(() => this.isAsked && this.answer())
  }
}

/**
 * A slow wave of about 44 bars with a quick one of about 5 on top. It holds no chance, so a second
 * run on the same bars must give the same figures; the phase sets the stocks apart.
 */
function waves(count: number, phase = 0): Candle[] {
  const priceAt = (index: number) => 100 + 10 * Math.sin(index / 7 + phase) + 3 * Math.sin(index * 1.3)
  return Array.from({ length: count }, (_, index) => {
    // Each bar opens at the close before it. The first needs no exception, as the formula also has
    // a value for index -1.
    const [open, close] = [priceAt(index - 1), priceAt(index)]
    const [high, low] = [Math.max(open, close) + 1, Math.min(open, close) - 1]
    // One bar for each calendar day, weekends included, so a range has as many bars as days. 200
    // bars reach from 1 January to 19 July 2023.
    return { time: FIRST_BAR_MS + index * DAY_MS, open, high, low, close, volume: 1000 }
  })
}

/**
 * Replaces the whole catalogue. The id comes from the title, so offering a title again with other
 * code amounts to editing that strategy.
 */
function offer(codes: Record<string, string>): StrategyCatalogItem[] {
  const items = Object.entries(codes).map(
    ([title, code]) => ({ id: `custom:${title}`, title, code, kind: 'strategy' }) as StrategyCatalogItem,
  )
  useStrategyCatalog.setState({ items })
  return items
}

/** Replays the first stock's daily bars, and stands on the bar of this date. */
function replayAt(date: string, replayPhase: -1 | 0 = -1): void {
  const candles = barsOf(STOCKS[0]!)
  // The date must be among the bars, or the index becomes -1.
  const replayIndex = candles.findIndex(({ time }) => time === Date.parse(`${date}T00:00+08:00`))
  const replaySnapshot = { symbol: STOCKS[0], timeframe: '1d', candles } as unknown as ChartSession
  // Phase -1 counts the bar at the index as complete; with phase 0 it is still forming, and a scan
  // has to end one bar earlier.
  useAppStore.setState({ replayMode: true, replayChartIndex: 0, replaySnapshot, replayIndex, replayPhase })
}

/** Leaves the user and comes back, which empties the scans as a reload does. */
async function reload(): Promise<void> {
  // The scans are read back from storage afterwards, so what is still waiting to be written has to
  // land before the user changes.
  await persistenceManager.flushPendingWrites()
  persistenceManager.setNamespace('nobody')
  persistenceManager.setNamespace('ann')
}

beforeEach(async () => {
  muteLog()
  await speak('en')
  const device = new TestDevice()
  device.recordUser('ann')
  persistenceManager.open(device.openTab())
  useAppStore.setState({ currentSymbol: STOCKS[0]!, watchlist: STOCKS })
  useChartPreferencesStore.setState({ klineAdjust: 'qfq' })
  // The last two digits of the code are the phase, 0 to 11, so no two stocks have the same prices.
  barsOf = (stock) => waves(200, Number(stock.code) % 100)
  postedCount = 0
  onPosted = undefined
  // The async wrapper turns an error thrown by `barsOf` into a rejected load, as a failing service
  // would give.
  vi.spyOn(KlineService.prototype, 'getCandlesForBacktest').mockImplementation(async (stock) => barsOf(stock))
  // Fixed, so that code which reads the number of cores finds the same on each machine.
  vi.stubGlobal('navigator', { hardwareConcurrency: 4 })
  vi.stubGlobal('Worker', AnsweringWorker)
})

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

describe('the rank on one instrument', () => {
  test('names each strategy that has no row, also after a reload', async () => {
    offer({ Fast: follows(5), Broken: BROKEN, Idle: IDLE, Poor: POOR, Slow: follows(20) })
    await handleRankStrategies()
    await reload()
    // Shows that the reload did empty the memory: what comes next can only be from storage.
    expect(rank()).toBeUndefined()
    await openRank()
    // Arrays must also agree in length here, so no further row or omission can slip in.
    // `failedCount` counts the script error alone, not the two strategies without a trade.
    expect(rank()).toMatchObject({
      results: [{ title: 'Fast' }, { title: 'Slow' }],
      failedCount: 1,
      omissions: [
        { reason: 'scriptError', strategyTitle: 'Broken', message: expect.stringMatching(/./) },
        { reason: 'noSignal', strategyTitle: 'Idle' },
        { reason: 'noSignal', strategyTitle: 'Poor', refusal: 'qty_below_lot' },
      ],
    })
  })

  test('comes back with the settings of its last result, as the scan of many does', async () => {
    offer({ Fast: follows(5) })
    const ofRank = { rankDirection: 'long_only', rankSortKey: 'sharpeRatio' } as const
    useRankScan.setState(ofRank)
    useCrossScan.setState({ crossScanSortBy: 'winRate' })
    const window = {
      timeFrame: '1d',
      range: 'custom',
      customStartDate: '2023-03-01',
      customEndDate: '2023-06-30',
    } as const
    choose(window)
    // The end date differs from the rank's, so a mix-up of the two stored records would show.
    setCrossScanChoices({ ...DEFAULT_SCAN_CHOICES, ...window, customEndDate: '2023-05-31' })
    await handleRankStrategies()
    await handleTriggerCompute(KEYS.slice(0, 1))
    await reload()
    await Promise.all([openRank(), openCrossScan()])
    expect(useRankScan.getState()).toMatchObject({ ...ofRank, choices: window, showRankPanel: true })
    expect(useCrossScan.getState()).toMatchObject({
      crossScanSortBy: 'winRate',
      choices: { ...window, customEndDate: '2023-05-31' },
      showCrossScanPanel: true,
    })
  })

  test('lists a strategy that reads the future last, in every order', async () => {
    offer({ Peeks: PEEKS, Loses: trading('close < ta.sma(close, 10)') })
    await handleRankStrategies()
    const [peeks, loses] = rank()!.results
    // Makes sure that the test proves something: by its bare return the strategy that looks ahead
    // would come first.
    expect(peeks!.totalReturnPct).toBeGreaterThan(loses!.totalReturnPct)
    for (const key of SCAN_SORT_KEYS) expect(sortScanRows(rank()!.results, key)).toEqual([loses, peeks])
  })

  test('reads custom dates as those of the instrument', async () => {
    offer({ Fast: follows(5) })
    choose({ range: 'custom', customStartDate: '2023-03-01', customEndDate: '2023-04-30' })
    await handleRankStrategies()
    // 31 days of March and 30 of April make 61 bars. Read as UTC dates, the start would fall eight
    // hours later.
    expect(rank()).toMatchObject({
      actualStartMS: Date.parse('2023-03-01T00:00+08:00'),
      actualStartDate: '2023-03-01',
      actualEndDate: '2023-04-30',
      windowCandleCount: 61,
    })
  })

  test('a row’s settings and window give its figures again, whatever the user has set since', async () => {
    offer({ Slow: follows(20) })
    useScriptStore.setState({ backtestConfig: { commission: 0.002 }, explicitBacktestConfigFields: ['commission'] })
    useRankScan.setState({ rankDirection: 'long_only' })
    choose({ range: 'custom', customStartDate: '2023-03-01', customEndDate: '2023-06-30' })
    await handleRankStrategies()
    // With the user's settings gone, the commission of the rerun can come only from the stored
    // result.
    useScriptStore.setState({ backtestConfig: {}, explicitBacktestConfigFields: [] })

    const [result, row] = [rank()!, rank()!.results[0]!]
    // Both parts are needed: the result holds the window, the direction and the explicit fields,
    // the row its own settings and adjustment.
    const order = buildScanApplyConfig({ ...result, ...row, strategyId: row.id, tradeDirection: result.direction })
    // The load's window is opened to all bars, so the figures agree only if the order itself still
    // carries the row's range.
    const loaded = await loadRunBars({ ...order, window: { range: 'all', startDate: '', endDate: '' } })
    // A failed load leaves `false` here, which can't match the report below.
    const rerun = loaded.ok && (await runBacktest({ code: follows(20), bars: loaded.bars, settings: order.settings }))
    expect(rerun).toMatchObject({
      report: {
        config: { commission: 0.002 },
        metrics: { totalReturn: row.totalReturn, totalTrades: row.trades, sharpeRatio: row.sharpeRatio },
      },
    })
  })

  // Returns a function, because the table of cases is built before any setup has run. The choice
  // must be made only inside the test.
  const custom = (customStartDate: string, customEndDate: string) => () =>
    choose({ range: 'custom', customStartDate, customEndDate })
  const fail = () => {
    throw new Error('offline')
  }
  // The 200 bars would be enough, so the switch of instrument is the only ground for a refusal.
  const switchWhileLoading = () => {
    useAppStore.setState({ currentSymbol: STOCKS[1]! })
    return waves(200)
  }
  // The minimum is 50 bars. 49 in all is too short a history, while 1 March to 18 April is 31 + 18
  // = 49 out of 200, which is the range's fault. The year 2024 begins after the last bar and
  // leaves none.
  test.each([
    { key: 'customRangeInvalid', arrange: custom('2023-05-01', '2023-04-01') },
    { key: 'noFavoriteTemplates', arrange: () => choose({ strategyFilter: 'favorites' }) },
    { key: 'noStrategySelected', arrange: () => choose({ strategyFilter: 'custom' }) },
    { key: 'fetchKlineFailed', arrange: () => (barsOf = fail) },
    { key: 'symbolSwitchedCancel', arrange: () => (barsOf = switchWhileLoading) },
    { key: 'klineInsufficient', arrange: () => (barsOf = () => waves(49)) },
    { key: 'rangeKlineInsufficient', arrange: custom('2023-03-01', '2023-04-18') },
    { key: 'rangeKlineInsufficient', arrange: custom('2024-01-01', '2024-12-31') },
  ])('refuses with $key, and neither shows nor replaces the last result', async ({ key, arrange }) => {
    offer({ Fast: follows(5) })
    // This run must succeed and be stored before `arrange` spoils the conditions, or there would
    // be no last result to protect.
    await handleRankStrategies()
    const before = await loadPersistedSingleRank()
    // Closed beforehand, so that a refused run which opened the panel would be noticed.
    useRankScan.setState({ showRankPanel: false })
    arrange()
    await handleRankStrategies()
    expect(lastToast()).toBe(t(`scriptStudio.hooks.${key}`))
    expect(useRankScan.getState()).toMatchObject({ showRankPanel: false, rankRunning: false })
    expect(await loadPersistedSingleRank()).toEqual(before)
  })

  test('a strategy that has been edited loses its row and is named', async () => {
    offer({ Fast: follows(5), Slow: follows(20) })
    await handleRankStrategies()
    // Fast comes back under the same id with another length, so its fingerprint no longer fits.
    // Slow is offered unchanged and keeps its row.
    expect(
      dropOutdatedRows(rank()!.results, (row) => row, offer({ Fast: follows(6), Slow: follows(20) })),
    ).toMatchObject({
      rows: [{ title: 'Slow' }],
      omissions: [{ reason: 'changed', strategyTitle: 'Fast' }],
    })
  })

  test('a template keeps its row in another language', async () => {
    StrategyCatalog.refresh()
    // A real template instead of an offered script, since only templates have text that follows
    // the language.
    choose({ strategyFilter: 'custom', selectedStrategies: new Set(['builtin:pine-macd-strategy']) })
    await handleRankStrategies()
    await speak('zh-CN')
    // Read only after the change of language. The fingerprint is taken from the template's own
    // code, not from these translated items, and so stays equal.
    const { items } = useStrategyCatalog.getState()
    expect(dropOutdatedRows(rank()!.results, (row) => row, items).rows).toHaveLength(1)
  })

  test('rows stay with their instrument when the chart moves on in mid-run', async () => {
    offer({ Fast: follows(5), Slow: follows(20) })
    // The first request is posted once the bars are loaded. A switch this late no longer cancels
    // the run, unlike one during the load.
    onPosted = () => useAppStore.setState({ currentSymbol: STOCKS[1]! })
    await handleRankStrategies()
    await openRank()
    // The chart is on the second stock by now, so the choices open, while the result still names
    // the stock it was made for.
    expect(useRankScan.getState()).toMatchObject({ result: { stock: STOCKS[0] }, showRankConfig: true })
  })
})

describe('in a replay', () => {
  test.each([
    { name: 'the revealed bar', phase: -1, endDate: '2023-05-17' },
    { name: 'the bar before one that is still forming', phase: 0, endDate: '2023-05-16' },
  ] as const)('both scans end with $name', async ({ phase, endDate }) => {
    offer({ Fast: follows(5) })
    replayAt('2023-05-17', phase)
    await handleRankStrategies()
    // The second stock is not the one on the replayed chart, yet its bars must end at the same
    // moment.
    await handleTriggerCompute(KEYS.slice(0, 2))
    expect([rank()!.actualEndDate, cross()!.rangeEndDate]).toEqual([endDate, endDate])
  })

  test('of another chart, both scans end with what it has shown of the same instrument', async () => {
    offer({ Fast: follows(5) })
    replayAt('2023-05-17')
    // Overrides the chart index that `replayAt` has just set, so the replay now belongs to another
    // chart than the current one.
    useAppStore.setState({ replayChartIndex: 1, replayCursorTime: Date.parse('2023-05-17T00:00+08:00') })
    await handleRankStrategies()
    await handleTriggerCompute(KEYS.slice(1, 2))
    // The rank is on the replayed instrument and stops with it. The other scan takes the second
    // stock alone, which the replay doesn't bind, so it runs on to July.
    expect([rank()!.actualEndDate, cross()!.rangeEndDate]).toEqual(['2023-05-17', expect.stringMatching(/2023-0[6-9]/)])
  })

  test('a ranking of later bars is not shown unasked, and its row says why it does not open', async () => {
    offer({ Fast: follows(5) })
    // Both scans run before the replay starts, so their bars reach to July, well past the replayed
    // date in May.
    await handleRankStrategies()
    await handleTriggerCompute(KEYS.slice(0, 1))
    replayAt('2023-05-17')
    await openRank()
    await openCrossScan()
    expect([useRankScan.getState().showRankPanel, useCrossScan.getState().showCrossScanPanel]).toEqual([false, false])

    const [row, closeRanking] = [rank()!.results[0]!, vi.fn()]
    await openScanRow({ ...rank()!, ...row, strategyId: row.id, tradeDirection: 'both' }, closeRanking)
    expect(lastToast()).toBe(t('scriptStudio.crossScanner.notInReplay'))
    // The ranking closes only for a row that does open. After a refusal it has to stay where it
    // is.
    expect(closeRanking).not.toHaveBeenCalled()
  })
})

describe('the scan of many', () => {
  test('names each stock that it left out, once, beside the rows of the others', async () => {
    offer({ Fast: follows(5), Slow: follows(20) })
    // One stock whose load fails and one that is a single bar short of the minimum, next to a
    // sound one.
    barsOf = ({ code }) => {
      if (code === '600001') throw new Error('offline')
      return waves(code === '600002' ? 49 : 200)
    }
    await handleTriggerCompute([...KEYS.slice(0, 3), 'GONE'])
    await reload()
    await openCrossScan()
    // The batch counts what was asked for, four stocks, even the unknown one. Only one stock could
    // run, which gives 1 × 2 rows. The others appear once each, though two strategies met them.
    expect(cross()).toMatchObject({
      batch: { stockCount: 4, strategyCount: 2, resultCount: 2 },
      omissions: [
        { reason: 'notInWatchlist', stockName: 'GONE' },
        { reason: 'fetchFailed', stockName: 'Stock 600001', message: 'offline' },
        { reason: 'tooFewBars', stockName: 'Stock 600002' },
      ],
    })
  })

  test('takes ten stocks, and keeps the hundred highest scores, and names a look-ahead that fell to the cut', async () => {
    barsOf = (stock) => waves(60, Number(stock.code) % 100)
    // Lengths 2 to 12 give eleven strategies, twelve with the one that looks ahead. On ten stocks
    // that makes 120 rows, of which 20 must go.
    const followers = Array.from({ length: 11 }, (_, index) => [`S${index}`, follows(index + 2)])
    offer({ ...Object.fromEntries(followers), Peeks: PEEKS })
    await handleTriggerCompute(KEYS)
    const { activeCodes, foundCount, results, omissions } = cross()!
    const scores = results.map(crossScanCompositeScore)
    expect({ activeCodes, foundCount, kept: results.length }).toEqual({
      activeCodes: KEYS.slice(0, 10),
      foundCount: 120,
      kept: 100,
    })
    expect(scores).toEqual(scores.toSorted((a, b) => b - a))
    // Unsound rows sort last whatever their score, so all ten of them are among the 20 that are
    // cut, one for each stock.
    expect(omissions).toMatchObject(Array(10).fill({ reason: 'lookahead', strategyTitle: 'Peeks' }))
    expect(new Set(omissions.map(({ stock }) => stock?.code)).size).toBe(10)
  })

  test('goes on with the price adjustment that it began with', async () => {
    offer({ Fast: follows(5) })
    // The preference changes with the first request, while later stocks still have their bars to
    // load. Reading it anew for each stock would mix two adjustments in one ranking.
    onPosted = () => useChartPreferencesStore.setState({ klineAdjust: 'hfq' })
    await handleTriggerCompute(KEYS)
    expect(new Set(cross()!.results.map(({ adjustment }) => adjustment))).toEqual(new Set(['qfq']))
  })

  test('after Stop no run starts, and the stored result says that it is incomplete', async () => {
    offer({ Fast: follows(5), Slow: follows(20) })
    // As a microtask the stop comes after the seventh request has been posted, but before that
    // request's answer.
    onPosted = () => postedCount === 7 && queueMicrotask(cancelCrossScan)
    await handleTriggerCompute(KEYS)
    const stored = await loadPersistedCrossScan()
    expect(postedCount).toBe(7)
    // Ten stocks with two strategies make 20 runs. Those that never started count only as the gap
    // between done and total, and are not listed as omissions.
    expect(stored).toMatchObject({ stoppedEarly: { done: stored!.results.length, total: 20 }, omissions: [] })
  })

  test('a change of account in mid-run gives neither account a result', async () => {
    offer({ Fast: follows(5), Slow: follows(20) })
    onPosted = () => postedCount === 7 && queueMicrotask(() => persistenceManager.setNamespace('bob'))
    await handleTriggerCompute(KEYS)
    // Looks at the second account, in memory and in storage. The reload below returns to the first
    // and looks there.
    expect([cross(), await loadPersistedCrossScan()]).toEqual([undefined, undefined])
    await reload()
    expect(await loadPersistedCrossScan()).toBeUndefined()
  })

  test.each([
    { name: 'another build’s', change: { fingerprint: 'old' }, loaded: undefined },
    { name: 'a damaged', change: { results: [{ backtestConfig: null }] }, loaded: undefined },
    { name: 'an old timeframe’s', change: { timeFrame: '60m' }, loaded: { timeFrame: '1h', range: '3m' } },
  ])('$name record', async ({ change, loaded }) => {
    offer({ Fast: follows(5) })
    await handleTriggerCompute(KEYS.slice(0, 1))
    const stored = (await persistenceManager.load(CROSS_SCAN_KEY)) as object
    // The change is laid over a record that is otherwise good, so nothing else can be the cause of
    // its rejection or conversion.
    await persistenceManager.persist(CROSS_SCAN_KEY, { ...stored, ...change })
    // Without an expected part this compares with `undefined` itself, so a rejected record must
    // yield nothing at all.
    expect(await loadPersistedCrossScan()).toEqual(loaded && expect.objectContaining(loaded))
  })

  test('offers only the timeframes that every stock has', () => {
    // Only daily and weekly bars are common to both stocks. The custom range goes with daily bars
    // alone and stands at the end.
    const stocks = [STOCKS[0]!, { ...STOCKS[1]!, supportedIntervals: ['1d', '1w'] }]
    expect(scanBoundOptions('cross', stocks).map(({ key }) => key)).toEqual([
      'cross-1d-all',
      'cross-1w-all',
      'cross-1d-custom',
    ])
    const onMinutes: ScanChoices = { ...DEFAULT_SCAN_CHOICES, timeFrame: '5m', range: '1mo' }
    // Five minutes is not on offer, so the first common timeframe takes its place. The month goes
    // too, as the range is then that timeframe's default.
    expect(settleScanChoices(onMinutes, stocks)).toMatchObject({ timeFrame: '1d', range: 'all' })
  })
})

test.each([
  {
    name: 'a share of the equity',
    sizes: [
      [0.3, 100],
      [0.3, 100],
    ],
    line: '30% of equity for each entry, lot size 100',
  },
  { name: 'the scripts’ own quantities', sizes: [[0, 1]], line: 'Orders sized by the scripts, lot size 1' },
  {
    name: 'nothing, when the rows differ',
    sizes: [
      [0.3, 100],
      [0.3, 1],
    ],
    line: '',
  },
])('the sizing of a scan’s orders is told as $name', async ({ sizes, line }) => {
  await speak('en')
  // Each pair is the share of equity and the lot size: 0.3 is told as 30%, and 0 means that the
  // script sets the quantity. Equal rows share one line; two different lines leave the text empty.
  const rows = sizes.map(([positionSizePct, lotSize]) => ({ backtestConfig: { positionSizePct, lotSize } }))
  expect(crossScanPositionLine(rows, t)).toBe(line)
})
