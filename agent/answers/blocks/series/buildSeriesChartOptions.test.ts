/*
 * Checks the chart options and the spoken summary on small hand-made views, without drawing
 * anything. `viewOf` makes a view with one series, and `optionsOf` builds its options with a fixed
 * theme whose colours are plain words, so that an expected colour reads as its role.
 */
import { expect, test } from 'vitest'
import { buildSeriesChartOptions, type SeriesChartKind } from './buildSeriesChartOptions.ts'
import { seriesChartSummary, type SeriesChartData } from './seriesChartData.ts'

/** What the tests look at. */
interface Drawn {
  series: { data: { itemStyle: { color: string } }[]; markLine?: { data: unknown[] } }[]
  yAxis: { type: string }
  tooltip: { formatter: (points: unknown[]) => string }
}

const theme = { palette: ['gold', 'cyan'], accent: 'accent', fgMuted: 'muted', grid: 'grid', up: 'up', down: 'down' }
/**
 * The labels are whole dates for up to nine values; a tenth would give a day of three digits. The
 * name carries markup for the test of the tooltip.
 */
const viewOf = (values: (number | null)[], changes: Partial<SeriesChartData> = {}): SeriesChartData => ({
  x: values.map((_, index) => `2026-01-0${index + 1}`),
  xKind: 'date',
  series: [{ name: '<b>A</b>', role: 'value', format: { style: 'plain' }, values }],
  ...changes,
})
/**
 * This escape replaces only the opening bracket, which is why the expected tooltip keeps its
 * closing ones.
 */
const optionsOf = (view: SeriesChartData, kind: SeriesChartKind, horizontal = false) =>
  buildSeriesChartOptions(view, kind, theme, 'en', (text) => text.replaceAll('<', '&lt;'), {
    horizontal,
  }) as unknown as Drawn

test.each([
  { name: 'the first value that exists', values: [null, 5, 6], kind: 'equity', lines: [{ yAxis: 5 }] },
  { name: 'nothing without values', values: [null, null], kind: 'equity', lines: undefined },
  { name: 'zero between gains and losses', values: [0, -1], kind: 'diverging_bar', lines: [{ yAxis: 0 }] },
] as const)('a line marks $name', ({ values, kind, lines }) => {
  const { markLine } = optionsOf(viewOf([...values]), kind).series[0]!
  // Without lines both sides are undefined, as the options then have no `markLine` at all.
  expect(markLine?.data).toEqual(lines?.map((line) => expect.objectContaining(line)))
})

test('a bar of zero counts as a gain', () => {
  const bars = optionsOf(viewOf([0, -1]), 'diverging_bar').series[0]!.data
  expect(bars.map((bar) => bar.itemStyle.color)).toEqual(['up', 'down'])
})

test('only bars over categories lie on their side', () => {
  const categories = { xKind: 'category' } as const
  const isLying = (view: SeriesChartData, kind: SeriesChartKind) =>
    optionsOf(view, kind, true).yAxis.type === 'category'
  // The second case fails on the kind of chart, the third on its axis of dates.
  expect([
    isLying(viewOf([1], categories), 'bar'),
    isLying(viewOf([1], categories), 'line'),
    isLying(viewOf([1]), 'bar'),
  ]).toEqual([true, false, false])
})

test('the tooltip escapes what others have written', () => {
  const { formatter } = optionsOf(viewOf([1.5]), 'line').tooltip
  expect(formatter([{ dataIndex: 0, seriesIndex: 0, marker: '•' }])).toBe('2026-01-01<br/>•&lt;b>A&lt;/b>: 1.5')
})

test('a reading aloud begins with the first value that exists', () => {
  // The range still begins at the first label, although its value is null.
  expect(seriesChartSummary(viewOf([null, 3, 9, 4]), 'en')).toEqual({
    from: '2026-01-01',
    to: '2026-01-04',
    first: '3',
    last: '4',
    max: '9',
    min: '3',
  })
})
