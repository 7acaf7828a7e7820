/*
 * Draws one panel at a time on a test chart from hand-made series and checks the result in the
 * pixels of the canvas. `openPanel` turns a fixture into a drawn chart, and its readers answer
 * which ink lies at a share of the plot's height, or between which shares a colour extends. Shares
 * count from the plot's top, so a mirrored scale must give one less the share. An ink is a colour
 * name or code, followed by its opacity where it is not solid. Texts cannot be read from pixels
 * and are caught by spying on `fillText` during a second drawing.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { CLASSIC_DARK_THEME, CLASSIC_LIGHT_THEME } from '#packages/core/theme/themes.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { BLUE, GREEN, openPanel, RED, type PanelFixture } from './openPanel.testing.ts'

failOnLeaks()

/**
 * Red stands for rising by default, so blue for rising and red for falling tells a panel that
 * takes the instance's pair from one that keeps its own colours.
 */
const PAIR = { colors: [BLUE, RED] }
const THICK_BLUE = { colors: [BLUE], lineWidth: 3 }
/** Shares of the plot's height just beside the zero line, and just over the baseline. */
const [ABOVE, BELOW, FOOT] = [0.47, 0.53, 0.96]

/**
 * Three equal values give a flat line, which entry 1 can be measured on with a neighbour at both
 * sides.
 */
const level = (value: number) => [value, value, value]
/**
 * A precision of 1.7 digits accepts a difference below 10^-1.7 / 2, which is about 0.01 or one
 * percent of the plot's height.
 */
const near = (...shares: number[]) => shares.map((share) => expect.closeTo(share, 1.7))
/**
 * A colour that was not found has an empty extent. Its middle becomes NaN, which is close to no
 * number, so the test fails instead of passing by chance.
 */
const middle = ([from = NaN, to = NaN]: number[]) => (from + to) / 2

/** The texts that the panel's next frame writes. */
function writtenTexts({ context, plotTop, plotHeight }: ReturnType<typeof openPanel>) {
  // The spy still calls the real method. It is removed when the test ends, even after a failed
  // expectation.
  const fillText = vi.spyOn(context.ctx, 'fillText')
  onTestFinished(() => fillText.mockRestore())
  // The panel has already been drawn once when it was opened, so it is drawn again for the spy to
  // see the calls.
  context.renderers.subPanelPass.drawSubPanels()
  // Texts whose y lies outside the plot do not belong to the panel's content and are dropped.
  return fillText.mock.calls.filter(([, , y]) => y >= plotTop && y <= plotTop + plotHeight).map(([text]) => text)
}

describe('bars', () => {
  // Rises, shrinks, crosses zero, grows downwards and shrinks again, which brings up solid and
  // hollow bars on both sides of zero.
  const momentum = [0.3, 0.5, 0.4, -0.2, -0.4, -0.3]
  // A bar is solid when it moves away from zero in its own direction: 0.5 after 0.3 is solid, 0.4
  // after 0.5 is hollow, and −0.2 after 0.4 is solid again. The first bar has nothing to compare
  // with and is hollow.
  const hollowAndSolid = ['red 0.14', 'red', 'red 0.14', 'green', 'green', 'green 0.14']
  const split = { type: 'CMF', series: { cmf: [1, -1] } }

  // The first series says on which side of zero each bar is looked for.
  test.each<PanelFixture & { name: string; inks: string[]; at?: number }>([
    {
      name: 'MACD is solid while it gains',
      type: 'MACD',
      series: { histogram: momentum, dif: [], dea: [] },
      style: PAIR,
      inks: hollowAndSolid,
    },
    {
      name: 'a bar after a gap is hollow',
      type: 'PPO',
      series: { histogram: [1, NaN, 2], ppo: [], signal: [] },
      inks: ['red 0.14', 'none', 'red 0.14'],
    },
    { name: 'MACD needs all its series', type: 'MACD', series: { histogram: [1], dif: [] }, inks: ['none'] },
    {
      name: 'a line less its signal',
      type: 'DMA',
      series: { dma: momentum, ama: momentum.map((v) => -v) },
      inks: hollowAndSolid,
    },
    {
      name: 'no difference to a hidden signal',
      type: 'TSI',
      series: { tsi: [1, 2], signal: [-1, -1] },
      style: { lineVisibility: [true, false] },
      inks: ['none', 'none'],
    },
    {
      name: 'four colours ignore the instance',
      type: 'ROC',
      series: { roc: [-2, -3, 1, 1] },
      style: PAIR,
      inks: ['green 0.44', 'green', 'red', 'red 0.44'],
    },
    {
      name: 'AO goes by its step',
      type: 'AO',
      series: { ao: [-2, -1, 3, 2, NaN, 1] },
      style: PAIR,
      inks: ['red', 'blue', 'blue', 'red', 'none', 'blue'],
    },
    {
      name: 'one colour is no pair',
      type: 'NETVOL',
      series: { netVol: [1, -1] },
      style: { colors: [BLUE] },
      inks: ['red', 'green'],
    },
    { name: 'WADDAH goes by sign', type: 'WADDAH', series: { trend: [1, -1] }, style: PAIR, inks: ['blue', 'red'] },
    {
      name: 'SQUEEZE is weak while it shrinks',
      type: 'SQUEEZE',
      series: { momentum: [3, 4, 2, -1, -3] },
      inks: ['red', 'red', 'red 0.6', 'green 0.6', 'green'],
    },
    {
      name: 'GATOR goes by size',
      type: 'GATOR',
      series: { gatorDown: [-2, -3, -1], gatorUp: [] },
      inks: ['red', 'red', 'green'],
    },
    {
      name: 'bulls stand whatever their sign',
      type: 'BULLBEAR',
      series: { bull: [1, -1], bear: [1, 1] },
      at: ABOVE,
      inks: ['red', 'red'],
    },
    { name: 'colours by name', ...split, style: { colors: ['blue', 'lime'] }, inks: ['blue 0.68', 'green 0.68'] },
    {
      name: 'colours of eight digits',
      ...split,
      style: { colors: ['#0000ff20', '#00ff0020'] },
      inks: ['blue 0.68', 'green 0.68'],
    },
    {
      name: 'pocket volume classes',
      type: 'POCKETVOL',
      series: { volume: [1, 1, 1, 1, -1], volType: [4, 3, 1, 9, 4] },
      style: PAIR,
      at: FOOT,
      inks: ['blue', 'red', '#ff9800', '#616161', 'none'],
    },
    {
      name: 'effort classes',
      type: 'EFFORT_RESULT',
      series: { relVol: [1, 1, 1, 1, 3, 1], cls: [0, 1, 2, 3, 4], up: [0, 1, 0, 1, 1] },
      at: FOOT,
      inks: ['green 0.4', 'blue', 'green', '#787b86', 'none', 'red 0.4'],
    },
    {
      name: 'waves by direction',
      type: 'WEIS_WAVE',
      series: { volume: [1, 1, 1], dir: [1, -1] },
      at: FOOT,
      inks: ['red', 'green', 'red'],
    },
  ])('$name', ({ inks, at, ...fixture }) => {
    // The order of keys in a fixture matters, because the first series decides how many entries
    // are checked and where. NaN is not below zero, so a gap is looked for on the upper side.
    const leading = Object.values(fixture.series)[0]!
    for (const inverted of [false, true]) {
      const { inkAt } = openPanel({ ...fixture, inverted })
      // `at` replaces the choice by sign for panels whose bars stand on the baseline or keep to
      // one side.
      const shares = leading.map((value) => at ?? (value < 0 ? BELOW : ABOVE))
      // On the inverted scale the same inks are expected at the mirrored height, for example at
      // 0.53 in place of 0.47.
      expect(shares.map((share, entry) => inkAt(entry, inverted ? 1 - share : share))).toEqual(inks)
    }
  })

  test.each([1, 1.5, 2])('stand exactly under the candles and are sharp, at a pixel ratio of %s', (pixelRatio) => {
    for (const inverted of [false, true]) {
      const panel = openPanel({ type: 'NETVOL', series: { netVol: [1] }, pixelRatio, inverted })
      const { open, close } = panel.bars[panel.first]!
      // Half a candle in device pixels and one more, so that the row also covers the empty pixel
      // beside the body and a bar that is too wide or shifted shows up.
      const reach = Math.floor((panel.viewport.getCandleWidth() * pixelRatio) / 2) + 1
      const across = (y: number) =>
        Array.from({ length: 2 * reach + 1 }, (_, k) =>
          Math.max(...panel.pixel(panel.columnOf(0) - reach + k, Math.floor(y * pixelRatio))),
        )
      // The candle's row is reduced to full or nothing, while the panel's row is compared as it
      // is. A blurred edge in the panel would give a value between 0 and 255 and fail.
      const body = across(panel.viewport.priceToY((open + close) / 2)).map((strength) => (strength > 100 ? 255 : 0))
      expect(across(panel.plotTop + panel.plotHeight * (inverted ? 0.7 : 0.3))).toEqual(body)
    }
  })

  test('that are too narrow for a frame are tinted', () => {
    const panel = openPanel({ type: 'MACD', series: { histogram: [1], dif: [], dea: [] }, width: 160 })
    // Thirty-one bars in a chart 160 px wide leave too little room for the frame of a hollow bar.
    panel.viewport.setRange(panel.first - 10, panel.first + 20)
    panel.context.renderPipeline.renderSync()
    const { data, width } = panel.pixels()
    const y = Math.floor(panel.plotTop + panel.plotHeight / 4)
    // Takes the red channel of one row of pixels, at four bytes a pixel, and keeps what is not
    // empty.
    const reds = data.slice(y * width * 4, (y + 1) * width * 4).filter((value, k) => k % 4 === 0 && value > 0)
    // A frame would be stronger than its filling, so a single shade proves that there is none.
    expect(new Set(reds).size).toBe(1)
    expect(reds[0]! / 255).toBeCloseTo(0.3)
  })
})

describe('scales', () => {
  // The shares follow from each scale. KDJ runs from −30 to 120 because of J, which puts 90 at 30
  // / 150, while the 500 of D is left out. ATR widens 1 to 3 by a tenth at both ends, to 0.8 and
  // 3.2, so 3 lies 0.2 / 2.4 below the top. TSI has to hold the difference of 2 between line and
  // signal, so it reaches from −2.2 to 2.2. A hidden line still stretches WAVETREND, but not
  // STOCH.
  test.each<PanelFixture & { share: number }>([
    { type: 'RSI', series: { rsi: level(80) }, share: 0.2 },
    { type: 'KDJ', series: { k: level(90), d: [500], j: [120, NaN, -30] }, share: 30 / 150 },
    { type: 'DMI', series: { pdi: level(44), mdi: [] }, share: 11 / 55 },
    { type: 'MFI', series: { mfi: [...level(100), NaN, 120] }, share: 26 / 132 },
    {
      type: 'WAVETREND',
      series: { wt1: level(20), wt2: [140] },
      style: { lineVisibility: [true, false] },
      share: 130 / 220,
    },
    { type: 'STOCH', series: { k: level(90), d: [900] }, style: { lineVisibility: [true, false] }, share: 15 / 110 },
    { type: 'AROON', series: { aroonUp: level(100), aroonDown: [] }, share: 5 / 110 },
    { type: 'ATR', series: { atr: [...level(3), NaN, 1] }, share: 0.2 / 2.4 },
    { type: 'ATR', series: { atr: level(3) }, share: 0.5 },
    { type: 'TSI', series: { tsi: level(1), signal: [NaN, NaN, -1] }, share: 0.5 - 0.5 / 2.2 },
  ])('$type puts its line at $share of the height, mirrored on an inverted scale', ({ share, ...fixture }) => {
    // The fixture's style is spread last, so it can add its visibility without losing the thick
    // blue line.
    const found = [false, true].map((inverted) =>
      middle(openPanel({ ...fixture, style: { ...THICK_BLUE, ...fixture.style }, inverted }).extentOf(BLUE, 1)),
    )
    expect(found).toEqual(near(share, 1 - share))
  })

  test('CVD keeps its deltas above the running sum, which runs on across a gap', () => {
    // The equal sums on both sides of the gap make a flat line, so blue at entry 1 can come only
    // from bridging.
    const series = { cvd: [5, NaN, 5], delta: [1, -1] }
    const panel = openPanel({ type: 'CVD', series, style: { colors: [BLUE] }, pixelRatio: 2 })
    // Both bars end at 0.2, the zero line of the deltas, which leaves the plot below to the sum.
    expect(panel.extentOf(RED, 0)).toEqual(near(0.03, 0.2))
    expect(panel.extentOf(GREEN, 1)).toEqual(near(0.2, 0.38))
    expect([middle(panel.extentOf(BLUE, 1))]).toEqual(near(0.7))
  })
})

describe('areas and zones', () => {
  test('OBV is green where it rises or stays and red where it falls', () => {
    // Entry 1 lies on the stretch 1, 2, 2 that rises or stays, entry 3 on the fall 2, 1, 0, and
    // entry 5 is a gap, where neither colour may appear. The instance's blue gives way to the
    // colours of the slopes.
    const panel = openPanel({ type: 'OBV', series: { obv: [1, 2, 2, 1, 0, NaN, 1] }, style: THICK_BLUE })
    const drawn = (color: string) => [1, 3, 5].map((entry) => panel.extentOf(color, entry).length > 0)
    expect(drawn('#089981')).toEqual([true, false, false])
    expect(drawn('#ee6570')).toEqual([false, true, false])
  })

  test('an area bridges a gap in its line', () => {
    const { inkAt } = openPanel({ type: 'ATR', series: { atr: [1, NaN, 1] }, style: THICK_BLUE })
    // The flat line runs at half the height. Entry 1 is a gap, yet tinted below the line, while
    // entry 3 lies beyond the last value and stays clear.
    expect([inkAt(1, 0.4), inkAt(1, 0.6), inkAt(3, 0.6)]).toEqual(['none', 'blue 0.07', 'none'])
  })

  test('zones and levels stay when the line is hidden', () => {
    const panel = openPanel({
      type: 'CHOPPINESS',
      series: { chop: level(90) },
      style: { ...THICK_BLUE, lineVisibility: [false] },
    })
    expect(panel.extentOf(BLUE, 1)).toEqual([])
    // With the line gone, the ink at 0.2 and 0.8 comes from the zones, and 0.45 lies between them.
    expect([0.2, 0.45, 0.8].map((share) => panel.inkAt(1, share) !== 'none')).toEqual([true, false, true])
    expect(writtenTexts(panel)).toEqual(['61.8', '50', '38.2'])
  })
})

describe('labels', () => {
  // The first three bars form a wave that is marked as ended on the third, so its label is that
  // bar's volume, 30. The last two have no such mark and get no label.
  const waves = {
    volume: [10, 20, 30, 5, 40],
    dir: [1, 1, 1, -1, -1],
    waveEnd: [NaN, NaN, 1],
    effort: [NaN, NaN, 2.54],
  }

  // Negative levels are written with the real minus sign and not with a hyphen, so the expected
  // texts need that character too.
  test.each<PanelFixture & { name: string; texts: string[] }>([
    { name: 'levels need no values', type: 'RSI', series: { rsi: [] }, texts: ['70', '50', '30'] },
    { name: 'crowded levels are thinned', type: 'CCI', series: { cci: [] }, height: 220, texts: ['200', '0', '−200'] },
    {
      name: 'the zones of WAVETREND begin at its parameters',
      type: 'WAVETREND',
      series: { wt1: [], wt2: [] },
      params: { obLevel: 53, osLevel: -45 },
      texts: ['53', '0', '−45'],
    },
    { name: 'a completed wave', type: 'WEIS_WAVE', series: waves, texts: ['30'] },
    { name: 'with its effort', type: 'WEIS_WAVE', series: waves, params: { showEffortLabel: 1 }, texts: ['30', '2.5'] },
    { name: 'switched off', type: 'WEIS_WAVE', series: waves, params: { showVolumeLabel: 0 }, texts: [] },
    {
      name: 'the newer of two that touch',
      type: 'WEIS_WAVE',
      series: { volume: [1000, 1001], dir: [], waveEnd: [1, 1] },
      texts: ['1001'],
    },
  ])('$name', ({ texts, ...fixture }) => {
    expect(writtenTexts(openPanel(fixture))).toEqual(texts)
  })

  test('waves have none when the bars are close', () => {
    const panel = openPanel({ type: 'WEIS_WAVE', series: waves })
    // With 200 bars in view there is no room for a wave's label.
    panel.viewport.setRange(0, 199)
    expect(writtenTexts(panel)).toEqual([])
  })
})

test.each([
  { theme: CLASSIC_LIGHT_THEME, chosen: '#ffffff', drawn: '#1f2937' },
  { theme: CLASSIC_DARK_THEME, chosen: '#ffffff', drawn: '#ffffff' },
  { theme: CLASSIC_LIGHT_THEME, chosen: BLUE, drawn: BLUE },
])('the trend line of QQE_MOD in $chosen is $drawn on a $theme.name theme', ({ theme, chosen, drawn }) => {
  const panel = openPanel({
    type: 'QQE_MOD',
    series: { secondaryTrend: level(1) },
    style: { colors: [chosen] },
    theme,
    pixelRatio: 2,
  })
  // The scale reaches 1.15 to both sides of zero, so a value of 1 lies 0.5 / 1.15 of the height
  // above the middle.
  expect([middle(panel.extentOf(drawn, 1))]).toEqual(near(0.5 - 0.5 / 1.15))
})

test.each([
  { type: 'RSI', theme: CLASSIC_DARK_THEME, drawn: '#8f73aa' },
  { type: 'KDJ', theme: CLASSIC_LIGHT_THEME, drawn: '#b8965a' },
])('the faint default of $type is made visible on a $theme.name theme', ({ type, theme, drawn }) => {
  // Starts from the catalogue's own colours, and a width of 5 lets the sampled pixel lie fully
  // inside the line.
  const style = { ...createIndicatorInstance(type).style, lineWidth: 5 }
  // One set of series serves both types: RSI reads `rsi`, and KDJ draws just `d`, as its other two
  // are empty. A value of 60 lies at 0.4 on both.
  const { inkAt } = openPanel({ type, series: { rsi: level(60), k: [], d: level(60), j: [] }, style, theme })
  expect(inkAt(1, 0.4)).toBe(drawn)
})
