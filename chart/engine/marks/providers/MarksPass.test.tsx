/*
 * Runs marks from made-up providers through a whole test chart and checks what reaches the
 * canvases, the click areas and the console. A test usually opens a chart with its own providers,
 * waits with `answered()` until their promises have settled and a frame is drawn, and then reads
 * the result. Reading is not passive: `texts()` and `written()` render a full frame, so a call to
 * them also gives the chart the occasion to ask its providers again.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { recordTexts } from '#chart/engine/frames/recordTexts.testing.ts'
import { middleOf, openMarkedChart } from '#chart/engine/marks/openMarkedChart.testing.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import type { BarMark, ChartMark, MarksProvider } from './MarksProvider.ts'

failOnLeaks()

function provider(id: string, getMarks: MarksProvider['getMarks'], more?: Partial<MarksProvider>): MarksProvider {
  return { id, name: id, getMarks, ...more }
}

/**
 * The label doubles as the id, and the loud default colour lets tests find a mark's pixels or
 * texts by colour.
 */
function barMark(time: number, label: string, more?: Partial<BarMark>): BarMark {
  return { kind: 'bar', id: label, time, label, position: 'above', color: '#ff00ff', ...more }
}

test('marks appear on a quiet chart, by priority, and are asked for again only when something changed', async () => {
  const onClick = vi.fn()
  let fingerprint = 'a'
  // The click handler is needed even where it is not called, since only marks with one get an
  // entry in `barMarkHitAreas`.
  const low = vi.fn<MarksProvider['getMarks']>(async (_, from) => [barMark(from, 'low', { onClick })])
  const off = vi.fn()
  const { chart, context, mouse, answered, texts } = openMarkedChart({
    getMarksStateFingerprint: () => fingerprint,
    extraMarksProviders: [
      provider('low', low),
      provider('high', async (_, from) => [barMark(from, 'high', { onClick() {} })], { priority: 20 }),
      provider('off', off, { defaultEnabled: false }),
    ],
  })
  await answered()
  // The provider with priority 20 comes first although it is listed second, so index 1 below is
  // the mark whose click is observed.
  expect(context.barMarkHitAreas.map(({ id }) => id)).toEqual(['high', 'low'])
  mouse.down(middleOf(context.barMarkHitAreas[1]!.rect))
  mouse.up()
  expect(onClick).toHaveBeenCalledOnce()

  // This frame has the same fingerprint as before and must not lead to a second request. Only the
  // frame after the change to 'b' may.
  texts()
  expect(low).toHaveBeenCalledTimes(1)
  fingerprint = 'b'
  texts()
  expect(low).toHaveBeenCalledTimes(2)
  expect(off).not.toHaveBeenCalled()

  await answered()
  chart.setCandles([])
  texts()
  expect(context.barMarkHitAreas).toEqual([])
})

// The first case throws before there is a promise, so handling rejections alone would not catch
// it.
test.each<[string, MarksProvider['getMarks']]>([
  ['throws at once', () => JSON.parse('{')],
  ['rejects', () => Promise.reject(new Error('down'))],
  ['never answers', () => new Promise(() => {})],
])('a provider that %s is logged once and holds nobody up', async (_, getMarks) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => warn.mockRestore())
  const good = provider('good', async (_, __, to) => [barMark(to, 'good')])
  const { chart, clock, answered, texts } = openMarkedChart({ extraMarksProviders: [provider('bad', getMarks), good] })
  for (const symbol of ['AAPL', 'MSFT']) {
    chart.setSymbol(symbol, symbol, 'US')
    for (let round = 0; round < 2; round++) {
      await answered()
      // A provider that never settles can be noticed only by the passing of time, so the test's
      // clock is moved on in each round.
      clock.advance(10_000)
    }
    await answered()
    expect(texts()).toContain('good')
  }
  // One warning in total, although two symbols with two rounds each give the bad provider several
  // chances to fail.
  expect(warn).toHaveBeenCalledOnce()
})

test('no mark of another instrument shows, and a chart may be destroyed during a query', async () => {
  // Holds the resolvers of open queries, oldest first, so that the test decides when each answer
  // arrives. Every mark names the instrument it was asked for.
  const pending: (() => void)[] = []
  const dispose = vi.fn()
  const slow = provider(
    'slow',
    ({ code }, _, to) => new Promise((resolve) => pending.push(() => resolve([barMark(to, `of ${code}`)]))),
    { dispose },
  )
  const { chart, clock, answered, texts } = openMarkedChart({ extraMarksProviders: [slow] })
  const marks = () => texts().filter((text) => text.startsWith('of '))
  // Settles the oldest open query. It throws when none is open, so each call also proves that a
  // query was waiting.
  const answer = () => (pending.shift()!(), answered())

  chart.setSymbol('A')
  await answer()
  expect(marks()).toEqual([])
  await answer()
  expect(marks()).toEqual(['of A'])
  // Going to B and back to A must not bring back the marks that A had before, and the next answer
  // to arrive is not shown either.
  for (const code of ['B', 'A']) {
    chart.setSymbol(code)
    expect(marks()).toEqual([])
  }
  await answer()
  expect(marks()).toEqual([])

  chart.destroy()
  await answer()
  // An answer after the destruction must not start a timer or request a frame.
  expect({ disposed: dispose.mock.calls.length, waiting: clock.timers.size + clock.frames.size }).toEqual({
    disposed: 1,
    waiting: 0,
  })
})

test('the Friday of the newest week has its mark on a weekly chart', async () => {
  const friday = Date.UTC(2026, 2, 6)
  const marks = [barMark(friday, 'on Friday')]
  // The last weekly bar begins on Monday, 2 March, four days before the mark. The provider filters
  // by the window it is given, so the mark appears only if that window reaches past the start of
  // the last bar.
  const weeks = generateBars({ count: 100, lastTime: friday - 4 * DAY_MS, intervalMs: 7 * DAY_MS })
  const { chart, answered, texts } = openMarkedChart({
    extraMarksProviders: [provider('p', async (_, from, to) => marks.filter(({ time }) => time >= from && time <= to))],
  })
  chart.setTimeframe('1w')
  chart.setCandles(weeks)
  await answered()
  await answered()
  expect(texts()).toContain('on Friday')
})

test('unusable marks are dropped or cut, and a rejected colour is not that of the mark before', async () => {
  const getMarks = async (_: unknown, from: number, to: number): Promise<ChartMark[]> => [
    barMark(NaN, 'no time'),
    barMark(to + 1e10, 'no bar'),
    barMark((from + to) / 2, 'x'.repeat(500)),
    barMark(from, 'plain', { color: 'no colour' }),
    ...Array.from({ length: 100_000 }, () => barMark(to, '')),
  ]
  const { context, answered, written } = openMarkedChart({ extraMarksProviders: [provider('wild', getMarks)] })
  await answered()
  expect(written().filter(({ text }) => /^(no |x|plain)/.test(text))).toMatchObject([
    { text: `${'x'.repeat(39)}…`, color: '#ff00ff' },
    { text: 'plain', color: context.theme.colors.textSecondary },
  ])
})

test('a pill lies in the time axis below the panels, and "above" is above on an inverted scale too', async () => {
  const getMarks = async (_: unknown, __: number, time: number): Promise<ChartMark[]> => [
    { kind: 'timescale', id: 't', time, label: 'Earnings', color: '#00ffff' },
    barMark(time, ''),
  ]
  const { chart, viewport, bars, show, answered, boundsOf } = openMarkedChart({
    extraMarksProviders: [provider('p', getMarks)],
  })
  chart.setInvertScale(true)
  show('OBV')
  await answered()
  expect(boundsOf('#00ffff')!.y).toBeGreaterThan(670)
  // On an inverted scale a bar's low is its upper end on the screen, so the dot has to be above
  // the low.
  expect(boundsOf('#ff00ff')!.y).toBeLessThan(viewport.priceToY(bars.at(-1)!.low) - 10)
})

test('a label explains itself while the pointer is on it', async () => {
  const tooltip = ['Listed', 'Change +9.98%']
  const { context, mouse, answered } = openMarkedChart({
    extraMarksProviders: [provider('list', async (_, from) => [barMark(from, 'list', { tooltip, onClick() {} })])],
  })
  await answered()
  // The card is drawn on the overlay, which `texts()` does not record.
  const overlayTexts = () =>
    recordTexts(context.canvasManager.overlay.ctx, () => context.renderPipeline.renderSync()).map(({ text }) => text)
  const { rect } = context.barMarkHitAreas[0]!
  mouse.move(middleOf(rect))
  expect(overlayTexts()).toEqual(expect.arrayContaining(tooltip))
  mouse.move({ x: rect.x + rect.w + 2, y: rect.y })
  expect(overlayTexts()).not.toContain('Listed')
})
