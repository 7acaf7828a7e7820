/*
 * Paints overlays on a test chart and checks what reaches the surface: the strokes with their
 * pens, the texts of the value tags, and single pixels looked up by bar index and price. Most
 * series are constant prices, so the expected place of a line or fill can be read from the test
 * itself. Functions of the index stand in where a gap or a turn of the trend is needed, mostly at
 * bar 270.
 */
import { expect, test } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { INK, LAST, openOverlayChart, overlayOf } from '#chart/indicators/overlays/overlays.testing.ts'
import { THEMES } from '#packages/core/theme/themes.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()

const [RED, GREEN, BLUE] = ['#ff0000', '#00ff00', '#0000ff']
/**
 * The middle comes first, so it has position 0: its line is the first stroke, and the band's fill
 * takes its colour.
 */
const BAND = { middle: 100, upper: 110, lower: 90 }

test('a line breaks at a gap, and its tag shows the last value in view', () => {
  const { paint } = openOverlayChart()
  // The last bar has no value either, so the tag has to fall back to an earlier one.
  const { isInked, words } = paint(overlayOf('VWAP', { vwap: (i) => (i === 270 || i === LAST ? NaN : 110) }))
  expect([268, 270, 272].map((index) => isInked(index, 110))).toEqual([true, false, true])
  expect(words).toEqual(['110.00'])
})

test('colours and styles go by position, also past a series that is hidden', () => {
  const { paint } = openOverlayChart()
  const style = {
    colors: [],
    lineWidth: 2,
    lineWidths: [3],
    lineVisibility: [true, false],
    lineStyles: ['dotted' as const],
  }
  // Four series share three colours, so `d` at position 3 is red again (3 % 3 = 0). Only `a` has a
  // width of its own; `c` and `d` take the common width of 2. The hidden `b` still uses up green.
  const { strokes, words } = paint(overlayOf('EMA', { a: 101, b: 102, c: 103, d: 104 }, [RED, GREEN, BLUE], { style }))
  expect(strokes).toEqual([
    { color: RED, width: 3, dash: '2,2' },
    { color: BLUE, width: 2, dash: '' },
    { color: RED, width: 2, dash: '' },
  ])
  // Moving averages are drawn without value tags.
  expect(words).toEqual([])
})

test.each([
  { name: 'a band', overlay: overlayOf('BOLL', BAND), words: ['UB 110.00', 'MB 100.00', 'LB 90.00'], lines: 3 },
  {
    name: 'no middle',
    overlay: overlayOf('ENVELOPE', { upper: 110, lower: 90 }),
    words: ['UB 110.00', 'LB 90.00'],
    lines: 2,
  },
  { name: 'too few bars', overlay: overlayOf('BOLL', {}), words: [], lines: 0 },
  { name: 'hidden', overlay: overlayOf('BOLL', BAND, [INK], { visible: false }), words: [], lines: 0 },
  {
    name: 'a direction is no price',
    overlay: overlayOf('VOLSTOP', { stop: 99, direction: 1 }),
    words: ['99.00'],
    lines: 1,
  },
  {
    name: 'the running trend',
    overlay: overlayOf('HALFTREND', { up: { 280: 95 }, down: { 299: 105 } }),
    words: ['105.00'],
    lines: 2,
  },
])('tags and lines: $name', ({ overlay, words, lines }) => {
  const painted = openOverlayChart().paint(overlay)
  expect([painted.words, painted.strokes.length]).toEqual([words, lines])
})

test("a band's middle line is dashed until the instance has a width", () => {
  const { paint } = openOverlayChart()
  // The default pen applies only while there is no config at all; an empty one already brings a
  // width of 1 and a solid line.
  expect(paint(overlayOf('BOLL', BAND)).strokes[0]).toEqual({ color: INK, width: 1.5, dash: '6,3' })
  expect(paint(overlayOf('BOLL', BAND, [INK], {})).strokes[0]).toEqual({ color: INK, width: 1, dash: '' })
})

test("tags have the instrument's decimals", () => {
  // The tick size of 1e-8 asks for eight decimals; with two, the tag would read 0.00.
  const { paint } = openOverlayChart({ bars: generateBars({ count: 300, price: 0.00002, tickSize: 1e-8 }) })
  expect(paint(overlayOf('VWAP', { vwap: 0.00002013 })).words).toEqual(['0.00002013'])
})

test.each([
  { theme: 'classic-dark', first: '#ffffff', line: '#ffffff', text: '#1f2937' },
  { theme: 'eye-light', first: '#ffffff', line: '#1f2937', text: '#ffffff' },
  { theme: 'eye-light', first: '#fefefe', line: '#fefefe', text: '#1f2937' },
] as const)('on $theme, $first is drawn as $line with a tag that can be read', ({ theme, first, line, text }) => {
  const { strokes, texts } = openOverlayChart({ theme: THEMES[theme] }).paint(
    overlayOf('VEGAS', { ema12: 100 }, [first]),
  )
  // On the light theme pure white is swapped for a dark colour, while the nearly white `#fefefe`
  // is kept. The tag's text has to contrast with the colour that was really drawn.
  expect([strokes[0]!.color, texts[0]!.color]).toEqual([line, text])
})

test.each([
  overlayOf('BOLL', BAND),
  overlayOf('GMMA', { a: 110, b: 90 }),
  overlayOf('HEIKIN_ASHI', { haOpen: 99, haHigh: 110, haLow: 90, haClose: 100 }),
])('$type fills the same prices on an inverted scale', (overlay) => {
  const { chart, paint } = openOverlayChart()
  const upright = paint(overlay).pixelAt(270, 105)
  chart.setInvertScale(true)
  // Without this check, two empty pixels would also count as equal.
  expect(upright[3]).toBeGreaterThan(0)
  expect(paint(overlay).pixelAt(270, 105)).toEqual(upright)
})

test.each([[[]], [['red']], [['red', 'green', 'blue', 'gold']], [['#ff00ffcc', '', '#ff00ffcc']]])(
  'fills stay faint with the colours %j',
  (colors: string[]) => {
    const { paint } = openOverlayChart()
    const cloud = { tenkan: 90, kijun: 90, senkouA: 110, senkouB: 100 }
    for (const overlay of [overlayOf('BOLL', BAND, colors), overlayOf('ICHIMOKU', cloud, colors)]) {
      // The alpha should be about 20.4 of 255. A precision of −0.5 allows a difference of about
      // 1.6 (10^0.5 / 2), which leaves room for rounding but not for a colour's own alpha to be
      // multiplied in.
      expect(paint(overlay).pixelAt(270, 105)[3]).toBeCloseTo(0.08 * 255, -0.5)
    }
  },
)

test("where the trend turns, a cloud has no gap and a channel has one; SuperTrend's 0 is down", () => {
  const { paint } = openOverlayChart()
  const cloud = paint(
    overlayOf('ICHIMOKU', { tenkan: 90, kijun: 90, senkouA: (i) => (i < 270 ? 120 : 80), senkouB: 100 }),
  )
  // Span A falls from 120 to 80 between bars 269 and 270, so at 269.15 it is at 114 and the cloud
  // still covers 105. The pixel would be empty if the falling run began only at bar 270.
  expect(cloud.isInked(269.15, 105)).toBe(true)

  const turn = { up: (i: number) => (i < 270 ? 95 : NaN), down: (i: number) => (i < 270 ? NaN : 108) }
  const channel = paint(overlayOf('HALFTREND', { ...turn, atrHigh: 110, atrLow: 90 }))
  expect([268.5, 269.5, 270.5].map((index) => channel.isInked(index, 100))).toEqual([true, false, true])

  const line = paint(overlayOf('SUPERTREND', { supertrend: 110, direction: (i) => (i < 270 ? 1 : 0) }, [GREEN, RED]))
  // The piece that leads into bar 270 still has the rising colour; red starts at the bar itself.
  expect([269.5, 270.5].map((index) => line.pixelAt(index, 110).slice(0, 2))).toEqual([
    [0, 255],
    [255, 0],
  ])
})

test("a replay shows Ichimoku's cloud ahead, but no later close in its lagging line", () => {
  const { chart, viewport, paint, boundsOf } = openOverlayChart()
  const series = { tenkan: 90, kijun: 90, senkouA: 110, senkouB: 105, chikou: 95, displacement: 10 }
  chart.setReplayClipIndex(275)
  paint(overlayOf('ICHIMOKU', series, [RED, RED, GREEN, GREEN, BLUE], { style: { colors: [], lineWidth: 2 } }))
  const lastIndexOf = (color: string) => viewport.xToIndex(boundsOf(color)!.x + boundsOf(color)!.width)
  // With the replay at bar 275 and a displacement of 10, the cloud reaches 285. The lagging line
  // stops at 265, where it shows the close of bar 275.
  expect([RED, GREEN, BLUE].map(lastIndexOf)).toEqual([275, 285, 265])
})
