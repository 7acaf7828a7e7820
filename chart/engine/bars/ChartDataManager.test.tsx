/*
 * Drives a whole test chart through its public data calls and checks what arrives in its bars, in
 * the comparison series, in the dirty regions and at the analyses and scripts. Most tests start
 * from `openStock`, which replaces the analyses and scripts by spies and loads a first series. The
 * later calls then bring live bars, quotes, older history or another instrument, sometimes during
 * a pan or before the container has a size.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { openTestChart, type TestChartOptions } from '#chart/engine/openTestChart.testing.ts'
import type { AnalysesPart, ScriptsPart } from '#chart/engine/parts.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()

/** A Monday, 10:00 in Shanghai. */
const START = Date.UTC(2025, 2, 3, 2)

/** Frozen, since the chart must not write to what it is given. */
function bar(minute: number, close = 10, more: Partial<Candle> = {}): Candle {
  return Object.freeze({ time: START + minute * MINUTE_MS, open: 10, high: 12, low: 8, close, volume: 1, ...more })
}

const FORMING = { _factState: 'forming' } as const
/**
 * The bar at `until` is not included.
 */
const bars = (from: number, until: number) => Array.from({ length: until - from }, (_, i) => bar(from + i))

function openStock(candles: Candle[], options: TestChartOptions = {}) {
  const analyses = {
    requestAdvancedRecalc: vi.fn(),
    cancelAllPending: vi.fn(),
    dropResults: vi.fn(),
    shiftResults: vi.fn(),
    dispose() {},
  }
  const scripts = {
    offsetScriptBarIndices: vi.fn(),
    syncScriptLayersAfterCandlesReplaced() {},
    syncScriptReplayMode() {},
    getSubPanels: () => [],
    dispose() {},
  }
  const parts = {
    analyses: () => analyses as unknown as AnalysesPart,
    scripts: () => scripts as unknown as ScriptsPart,
  }
  const opened = openTestChart({ bars: [], parts, ...options })
  opened.chart.setSymbol('000001', '平安银行', 'SZ')
  opened.chart.setCandles(candles)
  opened.frame()
  // Opening the chart may already call these spies, so they are cleared and a test counts only its
  // own calls.
  for (const spy of [analyses.requestAdvancedRecalc, analyses.cancelAllPending, analyses.dropResults]) spy.mockClear()
  // `series` is the chart's own object and not a snapshot. Its columns are replaced when the
  // length changes, so the tests read them again after each step.
  return { ...opened, analyses, scripts, series: opened.viewport.getAllCandles() }
}

function watchWarnings() {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => warn.mockRestore())
  return warn
}

test.each(['appendCandle', 'updateLatestCandles'] as const)(
  '%s replaces or appends, and skips the late and the broken',
  (path) => {
    // The spy is set before the chart opens, so the single warning expected below covers the
    // broken bars of the first series too.
    const warn = watchWarnings()
    const { chart, series } = openStock([bar(0), bar(1, NaN), bar(2, -1)])
    const live = [bar(2, 11), bar(3, 9), bar(3, 9), bar(1, 12), bar(4, NaN), bar(NaN), bar(3, 9.5)]
    // Both closes are finite numbers, so a check for NaN or infinity would let them pass, yet the
    // difference between them overflows. The last time lies beyond what a `Date` can hold.
    live.push(bar(4, 1.7e308), bar(4, -1.7e308), { ...bar(4), time: START * 1e6 })
    if (path === 'appendCandle') live.forEach((candle) => chart.appendCandle(candle))
    else chart.updateLatestCandles(live)

    expect([...series.close]).toEqual([10, 11, 9.5])
    // The bar at minute 1 was dropped for its NaN, so the bar at minute 2 takes its previous close
    // from minute 0.
    expect([...series.prevClose]).toEqual([NaN, 10, 11])
    expect(warn).toHaveBeenCalledOnce()
  },
)

test('during a pan the last bar moves and newer ones wait, whichever call brings them; the last of each time wins', () => {
  const { chart, context, series, frame } = openStock([bar(0)])
  context.isDragging = true
  // Three calls bring the bar at minute 1 with closes of 12, 11 and 10.5, and the last one must
  // win. Minute 2 goes from 8 to 9, and minute 3 comes only once.
  chart.setCandles([bar(0), bar(1, 12), bar(2, 8), bar(3, 7)], true)
  for (const candle of [bar(2, 9), bar(1, 11)]) chart.appendCandle(candle)
  chart.updateLatestCandles([bar(0, 10.2), bar(1, 10.5)])
  frame()
  // Only the bar that was already there has moved. The other three are still waiting.
  expect([...series.close]).toEqual([10.2])
  context.isDragging = false
  context.dataManager.flushPendingTicks()
  expect([...series.close]).toEqual([10.2, 10.5, 9, 7])
})

test('a bar at its limit is flagged, whichever way it came', () => {
  const onDay = (day: number, close: number) => bar((day * DAY_MS) / MINUTE_MS, close, FORMING)
  // The limit is 10% from the previous close: 9.9 is 11 less 10%. The first bar has nothing before
  // it and gets no flag.
  const { chart, series } = openStock([onDay(1, 11), onDay(2, 9.9)])
  expect([...series.limitFlag]).toEqual([0, -1])
  // With a close of 10 before it, the bar at 11 is now at its upper limit, so a prepend must also
  // flag the bar that used to be first.
  chart.prependCandles([onDay(0, 10)])
  chart.updateLatestCandles([onDay(3, 10.89)])
  // 10.89 plus 10% is 11.979, so the limit is reached only at the rounded price of 11.98.
  chart.appendCandle(onDay(4, 11.98))
  expect([...series.limitFlag]).toEqual([0, 1, -1, 1, 1])

  // One cent below the limit takes the flag away again, although the bar had it when it came.
  chart.setLatestQuotePrice(11.97, START + 4 * DAY_MS + 1000)
  expect(series.last?.limitFlag).toBeUndefined()
  chart.setLatestQuotePrice(11.98, START + 4 * DAY_MS + 2000)
  expect(series.last?.limitFlag).toBe('up')
})

// The bar under test has its last quote at 5000 ms, so 9000 is newer and 1000 is older. An
// `afterMs` of `-START` makes the quote's time 0, which stands for no time. Cases without
// `becomes` expect the bar to stay as it was.
test.each([
  { name: 'above the high raises it', price: 13, afterMs: 9000, becomes: { close: 13, high: 13, low: 8 } },
  { name: 'without a time counts', price: 7, afterMs: -START, becomes: { close: 7, high: 12, low: 7 } },
  { name: 'of 0 is ignored', price: 0, afterMs: 9000 },
  { name: 'of NaN is ignored', price: NaN, afterMs: 9000 },
  { name: "older than the bar's last one is ignored", price: 11, afterMs: 1000 },
  { name: 'of the next bar is ignored', price: 11, afterMs: MINUTE_MS },
  { name: 'leaves a sealed bar alone', price: 11, afterMs: 9000, state: 'provisional' as const },
])('a quote $name', ({ price, afterMs, state = 'forming' as const, becomes = { close: 10, high: 12, low: 8 } }) => {
  const { chart, series } = openStock([bar(0, 10, { _factState: state, _quoteTimestamp: START + 5000 })])
  chart.setLatestQuotePrice(price, START + afterMs)
  expect(series.last).toMatchObject(becomes)
})

test('a quote that came before its bar is applied to it, and to a series that replaces it', () => {
  const { chart, series } = openStock([bar(0)])
  // No bar covers this time yet, so the quote has to be kept until one does.
  chart.setLatestQuotePrice(11, START + MINUTE_MS + 1000)
  chart.appendCandle(bar(1, 10, FORMING))
  expect([...series.close]).toEqual([10, 11])
  // The new series brings the bar with its old close of 10, and the kept quote must raise it to 11
  // once more.
  chart.setCandles([bar(0), bar(1, 10, FORMING)], true)
  expect([...series.close]).toEqual([10, 11])
})

test('a tick marks the live bar and the price line, not the whole chart', () => {
  const { chart, context, viewport } = openStock([...bars(0, 99), bar(99, 10, FORMING)])
  chart.updateLatestCandles([bar(99, 10.1, FORMING)])
  const regions = context.dirtyTracker.getDirtyRegions()
  const isMarked = (x: number, y: number) =>
    regions.some(
      (region) => x >= region.x && x < region.x + region.width && y >= region.y && y < region.y + region.height,
    )
  expect(isMarked(viewport.indexToX(99), viewport.priceToY(12))).toBe(true)
  // At x = 10, far from the live bar, only the height of the price line may be marked.
  expect(isMarked(10, viewport.priceToY(10.1))).toBe(true)
  expect(isMarked(10, viewport.priceToY(12))).toBe(false)
})

test('a prepend shifts results by the bars that were really added, and may put off their recalculation', () => {
  const { chart, series, analyses, scripts } = openStock(bars(50, 100))
  // Minutes 50 to 59 are already loaded, so 30 of these 40 bars are new. The second call adds none
  // and must not shift anything.
  chart.prependCandles(bars(20, 60), { deferAdvancedRecalc: true })
  chart.prependCandles(bars(20, 30), { deferAdvancedRecalc: true })
  expect(scripts.offsetScriptBarIndices.mock.calls).toEqual([[30]])
  expect(analyses.shiftResults.mock.calls).toEqual([[30]])
  // This is the bar at minute 50, which had no previous close while it was the first.
  expect(series.prevClose[30]).toBe(10)

  expect(analyses.requestAdvancedRecalc).not.toHaveBeenCalled()
  chart.flushDeferredHistoryRecalc()
  // The second flush finds nothing put off, so there is still just one recalculation.
  chart.flushDeferredHistoryRecalc()
  expect(analyses.requestAdvancedRecalc.mock.calls).toEqual([[false, true]])
})

test("another market's instrument with the same code inherits no quote, queued bar, motion or result", () => {
  const { chart, context, series, analyses, frame } = openStock([bar(0, 10, FORMING)])
  // Setting the same instrument again is no change and must keep the results.
  chart.setSymbol('000001', '平安银行', 'SZ')
  expect(analyses.dropResults).not.toHaveBeenCalled()

  chart.setLatestQuotePrice(10.1, START + 1000)
  frame()
  context.isDragging = true
  chart.appendCandle(bar(1))
  expect(context.renderers.candlestickRenderer.hasActiveRealtimeMotion()).toBe(true)

  // The code is the same as before and only the market differs, so comparing codes alone would
  // miss the change.
  chart.setSymbol('000001', '上证指数', 'SH')
  expect(context.renderers.candlestickRenderer.hasActiveRealtimeMotion()).toBe(false)
  expect(analyses.cancelAllPending).toHaveBeenCalled()
  expect(analyses.dropResults).toHaveBeenCalled()
  frame()
  expect(series.length).toBe(1)
  // This bar has the same time as the old instrument's quote of 10.1, which must not touch its
  // close of 9.
  chart.setCandles([bar(0, 9, FORMING)])
  expect([...series.close]).toEqual([9])
})

test('a comparison stays aligned through appends, prepends and a new series', () => {
  const { chart, context } = openStock(bars(2, 4))
  // Each close equals its minute, so the aligned values show which bar was matched.
  const candles = [1, 2, 3, 4].map((minute) => bar(minute, minute))
  const aligned = () => [...context.comparisonSeries[0]!.aligned]
  chart.setComparisonSeries([{ id: 'a', label: 'A', color: '#ffffff', market: 'SH', code: '600519', candles }])
  expect(aligned()).toEqual([2, 3])
  chart.appendCandle(bar(4))
  expect(aligned()).toEqual([2, 3, 4])
  chart.prependCandles(bars(0, 2))
  // The comparison has no bar at minute 0, so that place holds NaN.
  expect(aligned()).toEqual([NaN, 1, 2, 3, 4])
  chart.setCandles([bar(3)])
  expect(aligned()).toEqual([3])
  chart.setComparisonSeries([])
  expect(context.comparisonSeries).toEqual([])
})

test.each([
  { name: 'at once', frames: 3, warnings: 0 },
  { name: 'after the retries have ended', frames: 500, warnings: 1 },
])('bars wait for a container that gets its size $name, and arrive complete', ({ frames, warnings }) => {
  const warn = watchWarnings()
  const { chart, series, container, frame } = openStock([], { width: 0 })
  // Opening a chart without width may warn as well, and only warnings from here on count.
  warn.mockClear()
  chart.setCandles([bar(1440, 11), bar(1441, 10)])
  chart.prependCandles([bar(0)])
  chart.appendCandle(bar(1442, 10, FORMING))
  chart.setLatestQuotePrice(9, START + 1442 * MINUTE_MS)
  chart.markNoMoreHistory()
  for (let i = 0; i < frames; i++) frame()
  expect(series.length).toBe(0)
  expect(warn).toHaveBeenCalledTimes(warnings)

  container.style.width = '600px'
  // Once the retries have ended, a new width alone is not relied on, and the resize starts the
  // chart again.
  if (warnings) chart.resize()
  frame()
  // The prepended bar, the appended bar and the quote of 9 all came while the chart was waiting,
  // and each has its effect in the end.
  expect([...series.close]).toEqual([10, 11, 10, 9])
  expect([...series.limitFlag]).toEqual([0, 1, 0, -1])
  // The mark set during the wait does not outlast the arrival of the series.
  expect(chart.hasNoMoreHistory()).toBe(false)
})

test('an equal theme and the same timeframe in another spelling change nothing', () => {
  const { chart, context, settle } = openStock(bars(0, 5))
  chart.setTimeframe('1d')
  settle()
  // The clone has equal values but is another object, so comparing references would repaint the
  // chart.
  chart.setTheme(structuredClone(context.theme))
  chart.setTimeframe('1D')
  expect(context.dirtyTracker.getDirtyRegions()).toEqual([])
})

test('empty slots follow the hours that the catalogue gives an instrument, not those of its code', () => {
  const fridayNight = { ...bar(0), time: Date.UTC(2025, 2, 7, 23, 59) }
  const { chart, viewport } = openTestChart({ bars: [fridayNight] })
  chart.setSymbol('XAU/USD', 'Gold perpetual', 'FX', 'futures', undefined, 'crypto-24x7')
  // The bar is from the last minute of a Friday in UTC, so the next slot falls on a Saturday,
  // which only hours that run through the weekend allow.
  expect(viewport.indexToTime(1)).toBe(fridayNight.time + MINUTE_MS)
})

// Results stay valid while only the last bar changes or newer ones follow. A changed close further
// back or a bar added in front makes them wrong, and a new view or a replay drops them even with
// equal bars.
test.each([
  { name: 'a refresh with a newer bar', candles: [bar(0), bar(1), bar(2, 11), bar(3)], drops: 0 },
  { name: 'another price adjustment', candles: [bar(0, 9), bar(1), bar(2)], drops: 1 },
  { name: 'a longer history', candles: [bar(-1), bar(0), bar(1), bar(2)], drops: 1 },
  { name: 'a new view', candles: [bar(0), bar(1), bar(2)], keepPosition: false, drops: 1 },
  { name: 'a replay', candles: [bar(0), bar(1), bar(2)], isReplay: true, drops: 1 },
])(
  '$name: the analyses drop their results $drops times',
  ({ candles, keepPosition = true, isReplay = false, drops }) => {
    const { chart, analyses } = openStock([bar(0), bar(1), bar(2)])
    chart.setReplayMode(isReplay)
    // Switching the replay mode may itself drop results, so the count starts after it.
    analyses.dropResults.mockClear()
    chart.setCandles(candles, keepPosition)
    expect(analyses.dropResults).toHaveBeenCalledTimes(drops)
    expect(analyses.requestAdvancedRecalc).toHaveBeenLastCalledWith(false, true)
  },
)
