/*
 * Holds the incremental replay and the timeline to a slow reference: a full calculation on every
 * prefix of the series, noting where each signal key first turns up. Random walks with fixed seeds
 * supply the bars, so a failure can be repeated. Further tests cover the provisional answer and
 * its rebuild in slices, signals that a forming bar takes back, and scripts that read the same
 * values through the Pine engine.
 */
import { expect, test } from 'vitest'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import type { ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type { ChanLunResult } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import { copyBars, sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { PineEngine } from '#pine/engine/PineEngine.ts'
import { runScript } from '#pine/samples/runScript.testing.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { ChanLunCalculator } from './ChanLunCalculator.ts'
import { ChanLunReplay, chanLunSignalKey, createChanLunReplay } from './ChanLunReplay.ts'
import { ChanLunTimeline } from './ChanLunTimeline.ts'
import { chanLunCandleSignature } from './provenance.ts'

type Params = Partial<ChanLunParams>

const calculator = new ChanLunCalculator()
/** Short strokes give segment-level pivots within a few hundred bars. */
const LIVELY: Params = { biProfile: 'aggressive' }

/**
 * The pivot id is good only within its own result, so it is resolved here, before keys of
 * different results are compared.
 */
function keyedSignals(result: ChanLunResult) {
  return [...result.buySellPoints, ...result.divergences].map((signal) => {
    const source = result.zhongShus.find(({ id }) => id === signal.sourceZhongShuId)!
    return { key: chanLunSignalKey(signal, source), confirmedAt: signal.explain.confirmedAt?.index }
  })
}

/** A whole calculation at every bar. */
function replayPlainly(bars: BarColumns, params: Params): Map<string, number> {
  const seen = new Map<string, number>()
  for (let index = 0; index < bars.length; index++) {
    // The made-up hash claims that the earlier bars are already hashed, so just the newest is
    // written as text. The signature is wrong as a result, but nothing here reads it.
    const result = calculator.calculate(sliceBars(bars, 0, index + 1), params, { count: index, value: 0 })
    // A signal may vanish and come back on later bars; the first sighting counts.
    for (const { key } of keyedSignals(result)) if (!seen.has(key)) seen.set(key, index)
  }
  return seen
}

function expectPlainDiscoveries(result: ChanLunResult, bars: BarColumns, params: Params): void {
  const seen = replayPlainly(bars, params)
  const signals = keyedSignals(result)
  // A signal that the reference never saw gets undefined on the right and so fails against a real
  // bar index.
  expect(signals).toEqual(signals.map(({ key }) => ({ key, confirmedAt: seen.get(key) })))
}

test.each<Params>([
  {},
  LIVELY,
  { ...LIVELY, zsProfile: 'strict', strictBiBounds: false },
  { ...LIVELY, zsProfile: 'ks', segmentAlgorithm: 'simple_overlap' },
  { ...LIVELY, signalMode: 'assisted', signalProfile: 'aggressive' },
  { ...LIVELY, signalMode: 'assisted', maxZhongShuElements: 40 },
])('the replay sees what a calculation at every bar sees: %o', (params) => {
  const bars = randomWalk(900, 3)
  const replay = new ChanLunReplay(params)
  replay.advanceTo(bars, bars.length - 1)
  // Two empty maps would be equal, so this makes sure there is something to compare.
  expect(replay.seen.size).toBeGreaterThan(3)
  expect(new Map([...replay.seen].map(([key, { index }]) => [key, index]))).toEqual(replayPlainly(bars, params))
})

test('grown equals fresh, however the bars change', () => {
  const random = seededRandom(7)
  const all = randomWalk(600, 5)
  const timeline = new ChanLunTimeline()
  let [start, end] = [200, 450]
  // In turn: 1 to 20 new bars, five bars fewer, ten older bars in front, a new high on the last
  // bar, and a lower low 40 bars from the end. The first and fourth let the timeline keep its
  // closed replay; the others force it to start over.
  const changes = [
    () => (end += 1 + Math.floor(random() * 20)),
    () => (end -= 5),
    () => (start -= 10),
    () => (all.high[end - 1]! *= 1.02),
    () => (all.low[end - 40]! *= 0.9),
  ]
  // Five rounds of the five changes. The end peaks at 530 at most (450 + 5 × 20 − 4 × 5) and the
  // start falls to 150, so the window stays within the 600 bars.
  for (let step = 0; step < 25; step++) {
    changes[step % changes.length]!()
    const bars = sliceBars(all, start, end)
    const { result } = timeline.at(bars, bars.length - 1, LIVELY)
    expectPlainDiscoveries(result, bars, LIVELY)
    // The timeline extends its hash from one observation to the next, and this compares it with
    // one computed from the first bar.
    expect(result.runtime?.barsSignature).toBe(chanLunCandleSignature(bars))
  }
})

test('a segment-level signal stays old when a new stroke pivot renumbers its pivot', () => {
  const bars = randomWalk(3000, 2)
  const { result } = new ChanLunTimeline().at(bars, bars.length - 1, LIVELY)
  const oldest = result.buySellPoints.find(({ sourceZhongShuLevel }) => sourceZhongShuLevel === 'xd')!
  // If the key held the pivot's id, each renumbering would make this signal look newly found, and
  // its discovery would drift towards the end of the 3000 bars.
  expect(oldest.explain.confirmedAt!.index - oldest.index).toBeLessThan(200)
})

test('the fast answer is provisional until a rebuild in slices is done', () => {
  const bars = randomWalk(500, 3)
  let nowMs = 0
  // The clock moves on 1 ms per reading, so a budget stands for a fixed number of bars.
  const timeline = new ChanLunTimeline(() => nowMs++)
  // The jump sees no bar in between, so the signal's own bar stands in for the bar of discovery.
  const [first] = timeline.atStructureOnly(bars, 450, LIVELY).result.buySellPoints
  expect(first!.explain.confirmedAt!.index).toBe(first!.index)

  const corrected = copyBars(bars)
  // A correction to bar 3 leaves only three leading bars the same, far fewer than the closed ones.
  corrected.volume[3]!++
  expect([timeline.pumpRebuild(bars, {}), timeline.pumpRebuild(corrected, LIVELY)]).toEqual(['aborted', 'aborted'])
  // A budget of 0 is raised to 1 ms. The deadline is read as 0 + 1, the reading after the first
  // bar gives 1, and the slice ends with one bar replayed.
  expect(timeline.pumpRebuild(bars, LIVELY, 0)).toBe('progress')
  // The closed bars move on while the rebuild is under way, so the rebuild has to reach the new
  // end before it can take over.
  timeline.atStructureOnly(bars, 499, LIVELY)
  while (timeline.needsTimelineRebuild()) timeline.pumpRebuild(bars, LIVELY)
  expectPlainDiscoveries(timeline.at(bars, 499, LIVELY).result, bars, LIVELY)
})

test('a signal is an event on one bar only, and is forgotten if that bar takes it back', () => {
  const bars = randomWalk(500, 3)
  const timeline = new ChanLunTimeline()
  const point = timeline.at(bars, 499, {}).result.buySellPoints[0]!
  const { index } = point.explain.confirmedAt!
  // Going back to an earlier bar starts the closed replay again, up to the bar before `index`,
  // which makes the signal new once more.
  const observation = timeline.at(bars, index, {})
  expect(observation.buySellEvents).toMatchObject([{ type: point.type, index: point.index }])
  expect(timeline.at(bars, index, {})).toBe(observation)

  const stalled = copyBars(bars)
  // With the prices of the bar before it, the bar brings no new high or low, and the signal it
  // showed is gone.
  for (const column of [stalled.open, stalled.high, stalled.low, stalled.close]) column[index] = column[index - 1]!
  expect(timeline.at(stalled, index, {}).buySellEvents).toEqual([])
  // The real bar is now closed and replayed, so the signal is on record as found at `index` and is
  // no event one bar later.
  expect(timeline.at(bars, index + 1, {}).buySellEvents).toEqual([])
})

test.each([-1, 0.5, 20])('index %d is refused', (index) => {
  expect(() => new ChanLunTimeline().at(randomWalk(20), index, {})).toThrow('Invalid ChanLun replay index')
})

test('a script reads at each bar what the timeline shows there', () => {
  const bars = randomWalk(400, 3)
  const source = `indicator("ChanLun")
plot(chanlun.bpAnyBuy() ? 1 : 0)
plot(chanlun.divergenceTop ? 1 : 0)
plot(chanlun.signalStrength())
plot(nz(chanlun.zsUpper()))
plot(chanlun.biDirection())`
  const { plots } = new PineEngine({ clock: () => 0, createChanLunReplay }).execute(source, bars, {
    chanLunParams: LIVELY,
  })

  const timeline = new ChanLunTimeline()
  for (let index = 0; index < bars.length; index++) {
    const { result, buySellEvents, divergenceEvents } = timeline.at(bars, index, LIVELY)
    // The pivot a script sees is the one that ends at the latest stroke, local cores left out.
    const latest = result.zhongShus.filter(({ isLocalCore }) => !isLocalCore).sort((a, b) => b.endBiId - a.endBiId)[0]
    expect(plots.map(({ values }) => values[index])).toEqual([
      Number(buySellEvents.some(({ type }) => type.endsWith('buy'))),
      Number(divergenceEvents.some(({ type }) => type === 'top')),
      Math.min(1, buySellEvents.length),
      latest?.zg ?? 0,
      { up: 1, down: -1, none: 0 }[result.bis.findLast(({ isSure }) => isSure)?.direction ?? 'none'],
    ])
  }
})

test('a script engine without ChanLun says so once', () => {
  // Two different members are read, yet one log entry is expected and no error.
  const { logs, errors } = runScript('indicator("ChanLun")\nplot(chanlun.zsUpper())\nplot(chanlun.biDirection())')
  expect({ errors, logCount: logs.length }).toEqual({ errors: [], logCount: 1 })
})
