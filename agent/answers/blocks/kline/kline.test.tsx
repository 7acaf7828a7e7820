/*
 * Checks the price range and tags that the layout chooses, the entries of the legend, and what the
 * rendered views show. The layout tests go through `layoutWith`, which puts a few changes on
 * twenty equal candles from 90 to 110, so that a moved limit or an added tag can only come from
 * the change. The tests that render or translate set the language first, as they compare English
 * texts.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { blockWith, bound, sampleBars, sampleKline } from '#agent/answers/blocks/blocks.testing.ts'
import { AnswerBlockView } from '#agent/answers/blocks/AnswerBlockView.tsx'
import { translateForLocale } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import type { AnswerKlineData } from '#packages/core/agent/blocks/answerData.ts'
import { AnswerKlineView } from './AnswerKlineView.tsx'
import { readKlineColors } from './klineColors.ts'
import { klineLegendEntries } from './klineLegendEntries.ts'
import { layoutKlineWindow } from './layoutKlineWindow.ts'
import { normalizeKlineOverlay } from './normalizeKlineOverlay.ts'

const colors = readKlineColors(document.body.appendChild(document.createElement('canvas')))
const NOTHING: AnswerKlineData['overlay'] = { lines: [], zones: [], marks: [], labels: [], paths: [] }
const flat = sampleBars(20).map((bar) => ({ ...bar, open: 100, high: 110, low: 90, close: 100 }))

/**
 * The candles stay `flat` whatever `changes` holds; only its series and overlay reach the layout.
 */
function layoutWith(changes: Partial<AnswerKlineData>) {
  const data = sampleKline({ bars: flat, series: [], overlay: NOTHING, ...changes })
  const input = {
    series: flat.map((bar) => ({ ...bar, volume: 0 })),
    seriesLines: data.series,
    decimals: 2,
    tickLabel: String,
  }
  return layoutKlineWindow({ ...input, overlay: normalizeKlineOverlay(data.overlay) }, colors, 20)
}
const lineAt = (price: number | null, label = 'Level') => ({ price: bound(price), label, tone: 'stop' as const })
const seriesAt = (value: number) => [
  { name: 'EMA 20', evidenceId: 'ref-1', sourceColumn: 'ema', tone: 'mine' as const, values: flat.map(() => value) },
]

// The candles alone span 20, and the expected high of 111.2 leaves 1.2 above them, or 6%. A level
// at 115 widens the span to 25, so the high becomes 115 + 1.5 = 116.5. A level at 200 must change
// neither the range nor the tags, and the tag at 100.00 is there in each case.
test.each([
  { name: 'a price just outside widens the range', price: 115, high: 116.5, tags: ['100.00', 'Level 115.00'] },
  { name: 'a price far outside has no place', price: 200, high: 111.2, tags: ['100.00'] },
  { name: 'a line without a price is left out', price: null, high: 111.2, tags: ['100.00'] },
])('$name', ({ price, high, tags }) => {
  const window = layoutWith({ overlay: { ...NOTHING, lines: [lineAt(price)] } })
  expect({ high: window.high, tags: window.tags.map(({ text }) => text) }).toEqual({ high: expect.closeTo(high), tags })
})

test('a shape stretches the axis only by its points among the visible bars', () => {
  // The point one day before the first bar has the price 115 and the one on the second bar has 85.
  // Only 85 may count: the span 85 to 110 with 6% on each side gives 83.5 and 111.5.
  const points = [-1, 1].map((days) => ({ time: flat[0]!.time + days * 86_400_000, price: bound(100 - 15 * days) }))
  const { low, high } = layoutWith({ overlay: { ...NOTHING, paths: [{ tone: 'up', points }] } })
  expect([low, high]).toEqual([expect.closeTo(83.5), expect.closeTo(111.5)])
})

test('the legend tells the price of a level for which the chart has no room', async () => {
  await speak('en')
  const kline = sampleKline({ overlay: { ...NOTHING, lines: [lineAt(1_000_000, 'Target')] } })
  const { container } = await render(<AnswerKlineView data={kline} title="" lang="en" sourceLabel={() => undefined} />)
  expect(container.querySelector('.answer-legend')!.textContent).toContain('Target1000000.00')
})

test('a line with the name and the price of a series has no second tag', () => {
  // The prices differ by 0.01 and still count as the same. Only the tag is dropped: the level
  // itself stays among those to be drawn.
  const window = layoutWith({ series: seriesAt(104), overlay: { ...NOTHING, lines: [lineAt(104.01, 'EMA 20')] } })
  expect({ levels: window.levels.length, tags: window.tags.map(({ text }) => text) }).toEqual({
    levels: 1,
    tags: ['100.00', 'EMA 20 104.00'],
  })
})

test('the quiet legend tells the newest value with its date, and the last dates of the marks', async () => {
  await speak('en')
  const mark = (index: number) => ({
    time: flat[index]!.time,
    side: 'above' as const,
    tone: 'accent' as const,
    label: 'Turn',
  })
  const data = sampleKline({
    bars: flat,
    series: [{ ...seriesAt(0)[0]!, values: flat.map((_, index) => (index < 18 ? index : null)) }],
    overlay: { ...NOTHING, marks: [19, 3, 5, 9, 9].map(mark) },
  })
  const entries = klineLegendEntries(
    data,
    'en',
    (key, params) => translateForLocale('en', key, params),
    () => undefined,
  )
  expect(entries.map(({ value, provenance, dates }) => [value, provenance, dates])).toEqual([
    ['17.00', 'Daily · 2026-01-22 · EMA 20', undefined],
    [undefined, undefined, '01-10, 01-14, 01-24 and 4 in all'],
  ])
})

test('a single bar leaves the canvas empty, and its numbers stand in the table', async () => {
  await speak('en')
  const kline = sampleKline({ bars: sampleBars(1), series: [] })
  await render(
    <AnswerBlockView
      block={blockWith('kline_overlay', [{ component: 'KlineOverlay', data: { path: '/kline' } }], { kline })}
    />,
  )
  await page.getByRole('button', { name: 'View data' }).click()
  await expect.element(page.getByRole('table').last().getByRole('row').nth(1)).toHaveTextContent('2026-01-05')
  // The canvas is read only after the table has shown the bar, so the view is known to have
  // rendered. Each byte must be 0, the alpha included, so even a faint stroke would fail the test.
  const canvas = page.getByRole('img').element() as HTMLCanvasElement
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
  expect(data.some(Boolean)).toBe(false)
})
