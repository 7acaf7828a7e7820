/*
 * Drives the session actions through the real workspace store and checks what each write stores or
 * refuses. The cases follow one pattern: bars are loaded into the main chart, something
 * intervenes, and a later write is judged by its return value or by the session read back. They
 * share one store, in which the same symbol is opened before each test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { resetAppStore, useAppStore } from '#state/workspace/AppStore.ts'
import { barAt, usStock, workspace } from '#state/workspace/workspace.testing.ts'

const MAIN = 'chart-0'
const MSFT = usStock('MSFT')

/**
 * Read it again after each write, since a write that changes something stores a new session
 * object. The `candles` list of an older one may still change in place.
 */
const session = () => workspace().getChartSession(MAIN)
/**
 * A bar made without a price closes at 10, so `20:10` is an untouched bar and `30:11` a changed
 * one.
 */
const closes = () =>
  session()
    .candles.map(({ time, close }) => `${time}:${close}`)
    .join(' ')
const begin = () => workspace().beginChartSessionRequest(MAIN, MSFT, '1d')
/**
 * `begin()` runs while the arguments are evaluated, so each load answers the newest request and
 * outdates those before it.
 */
const load = (...times: number[]) =>
  workspace().replaceChartSessionCandles(
    MAIN,
    times.map((time) => barAt(time)),
    { requestId: begin() },
  )

beforeEach(() => workspace().setCurrentSymbol(MSFT))

test('a session goes from switching to fresh, keeps its bars through a failed reload, and loses them at a switch', () => {
  const states = [session()]
  load(1, 2)
  states.push(session())
  const requestId = begin()
  states.push(session())
  workspace().setChartSessionError(MAIN, 'Offline', { requestId })
  states.push(session())
  // No request is begun here: reconciling the sessions alone drops the daily bars and the error.
  workspace().setTimeframe('60m')
  states.push(session())
  expect(
    states.map((state) => [state.freshness, state.loading, state.error, state.candles.length, state.seriesTimeframe]),
  ).toEqual([
    ['switching', false, null, 0, null],
    ['fresh', false, null, 2, '1d'],
    ['refreshing', true, null, 2, '1d'],
    ['stale', false, 'Offline', 2, '1d'],
    ['switching', false, null, 0, null],
  ])
})

// Request ids have to stay distinct across a store reset, or the last case would accept the former
// user's answer.
test.each([
  { name: 'a newer request', meanwhile: begin },
  {
    name: 'a switch away and back',
    // The chart ends on the symbol it started with, so only the request id can give the late
    // answer away.
    meanwhile: () => [usStock('NVDA'), MSFT].forEach((symbol) => workspace().setCurrentSymbol(symbol)),
  },
  { name: 'a change of user', meanwhile: () => [resetAppStore(), begin()] },
])('an answer is refused after $name', ({ meanwhile }) => {
  const requestId = begin()
  meanwhile()
  expect(workspace().replaceChartSessionCandles(MAIN, [barAt(1)], { requestId })).toBe(false)
  expect(workspace().finishChartSessionRequest(MAIN, requestId)).toBe(false)
  expect(closes()).toBe('')
})

test('a live bar is refused before the series has loaded, and for another symbol or timeframe', () => {
  const patch = (options: object) => workspace().patchChartSessionTail(MAIN, [barAt(5)], options)
  expect(patch({})).toBe(false)
  load(1)
  expect([
    patch({ symbol: usStock('NVDA') }),
    patch({ timeframe: '1h' }),
    patch({ symbol: MSFT, timeframe: '1D' }),
  ]).toEqual([false, false, true])
})

test('resolving the symbol empties no chart and voids no request', () => {
  load(1, 2)
  const requestId = begin()
  workspace().setCurrentSymbol({ ...MSFT, instrumentId: 'global.us-stock.msft' })
  expect(session()).toMatchObject({ seriesSymbolKey: 'instrument:global.us-stock.msft', candles: { length: 2 } })
  // The answer still names the record without `instrumentId`, as a loader that started earlier
  // would.
  expect(workspace().replaceChartSessionCandles(MAIN, [barAt(3)], { requestId, symbol: MSFT })).toBe(true)
})

test.each([
  { name: 'the last bar', bars: [barAt(30, 11)], ends: '10:10 20:10 30:11', mode: 'patchTail', inPlace: true },
  {
    name: 'a known tail with new bars',
    bars: [barAt(20), barAt(30, 11), barAt(40)],
    ends: '10:10 20:10 30:11 40:10',
    mode: 'patchTail',
    inPlace: true,
  },
  {
    name: 'a correction',
    bars: [barAt(20, 12), barAt(30)],
    ends: '10:10 20:12 30:10',
    mode: 'replace',
    inPlace: false,
  },
  { name: 'a missing bar', bars: [barAt(15)], ends: '10:10 15:10 20:10 30:10', mode: 'replace', inPlace: false },
])('a tail write of $name', ({ bars, ends, mode, inPlace }) => {
  load(10, 20, 30)
  const before = session()
  workspace().patchChartSessionTail(MAIN, bars)
  const { lastMutation, dataVersion, candles } = session()
  expect({
    ends: closes(),
    mode: lastMutation?.mode,
    step: dataVersion - before.dataVersion,
    inPlace: candles === before.candles,
  }).toEqual({ ends, mode, step: 1, inPlace })
})

test("an older fact and a repeated one notify nobody, and the loader's list is never changed", () => {
  const loaded = [barAt(1, 11, { _factRevision: 2 })]
  workspace().replaceChartSessionCandles(MAIN, loaded)
  const listener = vi.fn()
  onTestFinished(useAppStore.subscribe(listener))
  workspace().patchChartSessionTail(MAIN, [barAt(1, 12, { _factRevision: 1 })])
  // A copy with equal content: `write` accepts it but skips `set`, so no subscriber runs.
  workspace().patchChartSessionTail(MAIN, [{ ...loaded[0]! }])
  expect(listener).not.toHaveBeenCalled()
  // The load stored a copy of `loaded`, so growing the session's list leaves the loader's at one
  // bar.
  workspace().appendChartSessionCandle(MAIN, barAt(2))
  expect({ mode: session().lastMutation?.mode, loaded: loaded.length }).toEqual({ mode: 'append', loaded: 1 })
})

test.each([
  { name: 'joins them', page: [barAt(30), barAt(40)], ends: '10:10 20:10 30:10 40:10' },
  { name: 'has them too', page: [barAt(10), barAt(20), barAt(30)], ends: '10:10 20:10 30:10' },
  { name: 'leaves a hole', page: [barAt(50)], ends: '50:10' },
  { name: 'is adjusted anew', page: [barAt(30, 9, { open: 9 })], ends: '30:9' },
])('earlier pages stay only when the fresh page joins them: it $name', ({ page, ends }) => {
  load(20, 30)
  // Only 10 is stored: 20 isn't before the first loaded bar, so its close of 99 is dropped.
  workspace().prependChartSessionCandles(MAIN, [barAt(10), barAt(20, 99)], { noMoreHistory: true })
  workspace().replaceChartSessionCandles(MAIN, page, { preserveEarlierHistory: true })
  // The flag survives only while the series still begins at 10. Starting at 50 or 30, it may have
  // earlier pages again.
  expect({ ends: closes(), noMoreHistory: session().noMoreHistory }).toEqual({
    ends,
    noMoreHistory: ends.startsWith('10'),
  })
})
