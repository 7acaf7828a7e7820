/*
 * Checks the volume panel on a test chart of 300 generated bars whose volume and turnover each
 * test overwrites. Results are read at three levels: the figures that the renderer and the readout
 * return, the texts written on the main canvas, and the pixels of a finished frame. Figures can be
 * read right after a setter, whereas `textsDrawn` renders a frame itself and the pixel test has to
 * call `settle` first.
 */
import { beforeAll, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { openTestChart } from '#chart/engine/openTestChart.testing.ts'
import { textsDrawn } from '#chart/engine/panels/panels.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { getVolumeReadoutValues } from './volumePanel.ts'

failOnLeaks()
beforeAll(() => speak('en'))

const barsWith = (change: (index: number) => Partial<Candle>) =>
  generateBars({ count: 300 }).map((bar, i) => Object.assign(bar, change(i)))

test('other bars in the same range get their own scale and mode', () => {
  const opened = openTestChart({ showVolume: true, bars: barsWith(() => ({ volume: 0, turnover: 5000 })) })
  const { chart, context } = opened
  const first = () => getVolumeReadoutValues(context, 299)[0]
  expect(first()).toMatchObject({ label: 'Turnover', value: 5000 })

  // These bars fill the same index range as before, so only the data version tells the renderer
  // that its cached scale is stale.
  chart.setCandles(barsWith(() => ({ volume: 70 })))
  expect(first()).toMatchObject({ label: 'Vol', value: 70 })
  expect(context.renderers.volumeRenderer.scaleMax()).toBe(70)

  // A NaN turnover counts as 0. With no volume either, the maximum is 0, so no value has a y and
  // the hint is drawn.
  chart.setCandles(barsWith(() => ({ volume: 0, turnover: NaN })))
  expect(context.renderers.volumeRenderer.volumeToY(1)).toBeUndefined()
  expect(textsDrawn(opened, 'main').map(({ text }) => text)).toContain('No centralized volume for OTC instruments')
})

test('an instrument without a central volume shows the hint in place of bars, average and axis', () => {
  const opened = openTestChart({ showVolume: true, bars: barsWith(() => ({ volume: 70, turnover: 5000 })) })
  const { chart, context } = opened
  const { top, height } = context.renderers.volumeRenderer.getPanelRect()
  const textsOfPanel = () =>
    textsDrawn(opened, 'main')
      .filter(({ y }) => y >= top && y < top + height)
      .map(({ text }) => text)
  // The turnover of 5000 is ignored because the bars have volume. The labels are the maximum and
  // half of it.
  expect(textsOfPanel()).toEqual(['70', '35'])
  chart.setSymbol('XAU/USD', 'Gold', 'FX')
  expect(textsOfPanel()).toEqual(['No centralized volume for OTC instruments'])
  expect(getVolumeReadoutValues(context, 299)).toEqual([])
})

test.each(['en', 'zh-CN', 'zh-TW', 'ja', 'ko'] as const)(
  'in %s the axis keeps the decimals of its figures',
  async (locale) => {
    await speak(locale)
    const opened = openTestChart({ showVolume: true, bars: barsWith(() => ({ volume: 11_690_000 })) })
    opened.chart.setSymbol('600519', 'Moutai', 'SH')
    const { top, height } = opened.context.renderers.volumeRenderer.getPanelRect()
    const texts = textsDrawn(opened, 'main').filter(({ y }) => y >= top && y < top + height)
    // The figures are in hundreds of shares: 11,690,000 / 100 = 116,900, and half of that is
    // 58,450.
    expect(texts.map(({ text }) => text)).toEqual(
      {
        en: ['116.90K', '58.45K'],
        'zh-CN': ['11.69万', '5.84万'],
        'zh-TW': ['11.69萬', '5.84萬'],
        ja: ['11.69万', '5.84万'],
        ko: ['11.69만', '5.84만'],
      }[locale],
    )
    await speak('en')
  },
)

// Bar i has the volume i + 1. The period 20.4 is rounded to 20, whose first full window ends at
// index 19: (1 + ... + 20) / 20 = 210 / 20 = 10.5. Index 18 has one bar too few, and a period of 1
// turns the average off.
test.each([
  { period: 20.4, index: 19, ma: 10.5 },
  { period: 20, index: 18, ma: undefined },
  { period: 1, index: 100, ma: undefined },
])('the average over $period bars at bar $index is $ma', ({ period, index, ma }) => {
  const { chart, context } = openTestChart({ showVolume: true, bars: barsWith((i) => ({ volume: i + 1 })) })
  chart.setVolumeMaPeriod(period)
  expect(context.renderers.volumeRenderer.readoutAt(index)!.ma).toBe(ma)
})

test.each([1, 1.25, 2, 3])(
  'at ratio %s a bar is exactly below its candle, and a tiny one still shows',
  (pixelRatio) => {
    const bars = barsWith((i) => ({ open: 10, close: 20, high: 20, low: 10, volume: [1e9, 1][i - 290] ?? 0 }))
    const opened = openTestChart({ showVolume: true, bars, pixelRatio, showGrid: false })
    const { chart, context, viewport } = opened
    // The average line would add ink of its own to the rows that are compared.
    chart.setVolumeMaPeriod(0)
    opened.settle()
    const { data, width } = opened.pixels()
    // Returns the device columns around a bar whose red channel exceeds 40 in the pixel row at
    // `y`. The search reaches 1 CSS px past the candle on both sides, so a bar that is too wide is
    // noticed as well.
    const inkAround = (index: number, y: number) => {
      const reach = viewport.getCandleWidth() / 2 + 1
      const [from, to] = [-reach, reach].map((dx) => Math.round((viewport.indexToX(index) + dx) * pixelRatio))
      const row = Math.floor(y * pixelRatio) * width
      return Array.from({ length: to! - from! }, (_, k) => from! + k).filter((x) => data[(row + x) * 4]! > 40)
    }
    const { top, height } = context.renderers.volumeRenderer.getPanelRect()
    const candle = inkAround(290, viewport.priceToY(14))
    expect(candle.length).toBeGreaterThan(2)
    expect(inkAround(290, top + height / 2)).toEqual(candle)
    // The bars stand 2 px above the panel's bottom, so 2.5 px hits the lowest row of a bar. Volume
    // 1 beside 1e9 must leave ink there, and volume 0 must not.
    expect(inkAround(291, top + height - 2.5)).not.toEqual([])
    expect(inkAround(295, top + height - 2.5)).toEqual([])
  },
)
