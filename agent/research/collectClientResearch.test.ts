/*
 * These tests run the collector of client research on an opened chart, and a few of its result
 * builders on small handmade inputs. One chart of 1000 random-walk bars serves most of them, and
 * each test replaces just the sources it is about. They check which results are told, in what
 * order, and when the collector tells nothing or leaves a single result out.
 */
import { expect, test, vi } from 'vitest'
import { walkCandles } from '#chart/indicators/engine/randomWalk.testing.ts'
import { sampleContext } from '#packages/core/agent/samples.testing.ts'
import {
  isClientResearchOf,
  type ClientResearchResult,
  type ResearchKind,
} from '#packages/core/agent/clientResearch.ts'
import type { ChanLunZhongShu } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { SmcResult } from '#packages/core/analysis/SmcResult.ts'
import { collectClientResearch, type ClientResearchSources } from './collectClientResearch.ts'
import { openResearchChart } from './researchChart.testing.ts'
import { chanlunTrend } from './results/chanlunResearch.ts'
import { volumeProfileResearchSnapshot } from './results/priceResearch.ts'
import { smcResearchSnapshot } from './results/smcResearch.ts'

/**
 * The chart is shared, so a test must copy what it changes, as the spreads below do, and not write
 * to its sources or results.
 */
const chart = openResearchChart(walkCandles(1000))

function collect(changes: Partial<ClientResearchSources> = {}, context = chart.context) {
  return collectClientResearch(0, context, { ...chart.sources, ...changes })
}

const kindsOf = (snapshot: ReturnType<typeof collect>) => snapshot?.results.map(({ kind }) => kind)

/**
 * The cast hides that a missing kind gives undefined, which the test of moved bars relies on. A
 * missing snapshot throws instead.
 */
function resultOf<Kind extends ResearchKind>(kind: Kind, snapshot = collect()) {
  return snapshot!.results.find((result) => result.kind === kind) as ClientResearchResult<Kind>
}

test('the results of all analyses pass the check of the service, and none is empty', () => {
  const snapshot = collect()
  expect(isClientResearchOf(chart.context, snapshot)).toBe(true)
  expect(kindsOf(snapshot)).toEqual([
    'patterns',
    'chanlun',
    'smc',
    'resonance',
    'divergence',
    'dow_theory',
    'volume_profile',
    'main_force',
  ])
  // Names each empty list as kind.name, so that a failure shows which analysis found nothing. Only
  // lists directly in the data are looked at.
  const emptyLists = snapshot!.results.flatMap(({ kind, data }) =>
    Object.entries(data).flatMap(([name, value]) =>
      Array.isArray(value) && value.length === 0 ? `${kind}.${name}` : [],
    ),
  )
  expect(emptyLists).toEqual([])
})

// An empty list would pass `every`, but the test above has already ruled that out for this chart.
// Sorting the three prices and comparing them with their given order proves val ≤ poc ≤ vah.
test('supports lie below the price and resistances above it, and most volume within the value area', () => {
  const { supports, resistances } = resultOf('patterns').data
  const close = chart.bars.close[chart.bars.length - 1]!
  const { val, poc, vah } = resultOf('volume_profile').data
  expect({
    below: supports.every(({ price }) => price < close),
    above: resistances.every(({ price }) => price > close),
    valueArea: [val, poc, vah].toSorted((a, b) => a - b),
  }).toEqual({ below: true, above: true, valueArea: [val, poc, vah] })
})

// In each case the whole snapshot is undefined, not a snapshot with empty results. The context
// passed in stays that of the chart at index 0, while one source or the index disagrees with it.
test.each<[difference: string, changes: Partial<ClientResearchSources>, index?: number]>([
  ['a chart between two series', { currentContext: () => undefined }],
  ['another instrument by now', { currentContext: () => sampleContext({ instrumentId: 'us.stock.x' }) }],
  ['another timeframe by now', { currentContext: () => sampleContext({ interval: '1w' }) }],
  ['a chart that is gone', { chart: () => undefined }],
  ['the index of another chart', {}, 1],
  ['an index beyond all charts', {}, 10],
])('nothing is told of %s', (_, changes, index = 0) => {
  expect(collectClientResearch(index, chart.context, { ...chart.sources, ...changes })).toBeUndefined()
})

test('a closed, failing or stale analysis leaves the others alone', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const tools = chart.sources.toolStates()
  // Three faults at once, each costing one result: the closed tool drops smc, the foreign series
  // key drops resonance, and the thrown error drops divergence. The other five keep their order.
  const snapshot = collect({
    toolStates: () => tools.map((tool) => (tool.tool === 'SMC' ? { ...tool, state: 'closed' } : tool)),
    seriesSymbolKey: () => 'another',
    divergence: () => {
      throw new Error('A fault')
    },
  })
  expect(kindsOf(snapshot)).toEqual(['patterns', 'chanlun', 'dow_theory', 'volume_profile', 'main_force'])
  // An analysis that ran and found nothing still gives a result, with an empty list. That differs
  // from a failed one, whose result is absent.
  const found = resultOf('divergence', collect({ divergence: () => [] }))
  expect(found.data.items).toEqual([])
})

test('divergences of bars that have moved since are not told', () => {
  // Only the start index shifts, by one bar, so it no longer agrees with the rest of the record.
  const moved = chart.sources.divergence('')!.map((record) => ({ ...record, startIndex: record.startIndex - 1 }))
  expect(resultOf('divergence', collect({ divergence: () => moved }))).toBeUndefined()
})

// Nine bars are too few for any result, yet the snapshot exists, because the open tool is still
// worth telling.
test('with few bars, only the tools are told', () => {
  const { context, sources } = openResearchChart(walkCandles(9))
  const none = { ...sources, toolStates: () => [{ tool: 'WYCKOFF', state: 'open' } as const] }
  expect(collectClientResearch(0, context, none)).toMatchObject({ tools: [{ tool: 'WYCKOFF' }], results: [] })
})

// A reader must take a stroke without the `confirmed` field as confirmed, since the field appears
// only on the last one, as false.
test('an unfinished stroke comes last, and alone says that it is not confirmed', () => {
  const { strokes } = resultOf('chanlun').data
  expect(strokes.at(-1)).toMatchObject({ confirmed: false })
  expect(strokes.slice(0, -1).every((stroke) => !('confirmed' in stroke))).toBe(true)
})

// There are six places for liquidity. The strong and weak points at 1, 3, 4 and 9 take four, and
// the last two equal highs, at 8 and 10, take the rest, while 5, 6 and 7 are dropped. The result
// is in order of time, not of origin. The block at 1 is mitigated, so only the one at 2 stays.
test('equal highs fill the places that strong and weak points leave, and used-up zones are not told', () => {
  const pivot = (time: number) => ({ time, price: 1 })
  const result = {
    ...(chart.results.smc as SmcResult),
    strongHigh: pivot(3),
    weakHigh: pivot(4),
    strongLow: pivot(9),
    weakLow: pivot(1),
    equalHLs: [5, 6, 7, 8, 10].map((time) => ({ type: 'EQH', price: 1, time })),
    orderBlocks: [1, 2].map((time) => ({ time, high: 2, low: 1, bias: 1, mitigated: time === 1 })),
  } as unknown as SmcResult
  const { data } = smcResearchSnapshot(result, chart.bars) as ClientResearchResult<'smc'>
  expect(data.liquidity.map(({ barMs }) => barMs)).toEqual([1, 3, 4, 8, 9, 10])
  expect(data.orderBlocks.map(({ fromMs }) => fromMs)).toEqual([2])
})

// Rows are held within 10 to 100, so 5 becomes 10 and 250 becomes 100. A value area of 99 percent
// is cut to 95, and 70 stays. The engine's name carries the values used, not those asked for.
test.each([
  { rowCount: 5, valueAreaPercent: 99, engine: 'volume-profile/rows10/va95' },
  { rowCount: 250, valueAreaPercent: 70, engine: 'volume-profile/rows100/va70' },
])('settings outside their limits are used as $engine', ({ engine, ...params }) => {
  const range = { fromMs: chart.context.visibleFromMs, toMs: chart.context.visibleToMs }
  expect(volumeProfileResearchSnapshot(chart.bars, range, params, 2)).toMatchObject({ engine, barCount: 200 })
})

const pivotZone = (zd: number, zg: number, startBiId: number) =>
  ({ zd, zg, startBiId, endBiId: startBiId, level: 'bi' }) as ChanLunZhongShu

// With one pivot, the close decides: above 12 is up, below 10 is down, and 11 lies inside, so
// sideways. With two, their order decides: from 5–8 to 10–12 is up although 11 lies inside the
// last, and from 15–18 to 10–12 is down.
test.each([
  { zones: [[10, 12]], close: 13, trend: 'up' },
  { zones: [[10, 12]], close: 9, trend: 'down' },
  { zones: [[10, 12]], close: 11, trend: 'sideways' },
  {
    zones: [
      [5, 8],
      [10, 12],
    ],
    close: 11,
    trend: 'up',
  },
  {
    zones: [
      [15, 18],
      [10, 12],
    ],
    close: 11,
    trend: 'down',
  },
  { zones: [], close: 11, trend: 'unknown' },
])('a close at $close by the pivots $zones goes $trend', ({ zones, close, trend }) => {
  expect(chanlunTrend({ zhongShus: zones.map(([zd, zg], i) => pivotZone(zd!, zg!, i)) }, close)).toBe(trend)
})
