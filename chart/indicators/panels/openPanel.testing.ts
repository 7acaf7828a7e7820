import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { openTestChart, type TestChartOptions } from '#chart/engine/openTestChart.testing.ts'
import { indicatorParts } from '#chart/indicators/indicatorParts.testing.ts'
import type { IndicatorParams, IndicatorStyle } from '#packages/core/indicators/IndicatorConfig.ts'
import { parseRgba } from '#packages/core/theme/colorText.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'

const BAR_COUNT = 200
/** The fixture's first entry stands this many bars before the end. */
const FIXTURE_OFFSET = 20

/** Pure colours on black: a pixel's channels tell which colour was drawn there, and at what alpha. */
export const [RED, GREEN, BLUE] = ['#ff0000', '#00ff00', '#0000ff']
const PURE_THEME = {
  name: CLASSIC_DARK_THEME.name,
  colors: { ...CLASSIC_DARK_THEME.colors, background: '#000000', bullish: RED, bearish: GREEN, highlight: BLUE },
}

export interface PanelFixture extends TestChartOptions {
  type: string
  series: Record<string, number[]>
  style?: Partial<IndicatorStyle>
  params?: IndicatorParams
  inverted?: boolean
}

/** A real chart with one panel that shows a few made-up values, and probes for its pixels. */
export function openPanel({ type, series, style, params = {}, inverted = false, ...options }: PanelFixture) {
  const test = openTestChart({
    theme: PURE_THEME,
    bars: generateBars({ count: BAR_COUNT }),
    parts: indicatorParts(),
    ...options,
  })
  const { chart, context, viewport } = test
  const first = BAR_COUNT - FIXTURE_OFFSET
  const toColumn = (entries: number[]) => Float64Array.from({ length: BAR_COUNT }, (_, i) => entries[i - first] ?? NaN)
  const values = Object.fromEntries(Object.entries(series).map(([name, entries]) => [name, toColumn(entries)]))
  const config = { type, params, style: { colors: [], lineWidth: 1, ...style } }
  chart.setShowVolume(false)
  chart.setInvertScale(inverted)
  chart.setSubPanelHeightRatios({ [type]: 0.4 })
  chart.setAllIndicators([], [{ type, title: type, result: { type, values }, colors: style?.colors, config }])
  test.settle()

  const { plotTop, plotHeight } = context.subPanels[0]!
  const { data, width } = test.pixels()
  const device = (css: number) => Math.floor(css * context.pixelRatio)
  const pixel = (x: number, y: number) => [...data.subarray((y * width + x) * 4, (y * width + x) * 4 + 3)]
  const columnOf = (entry: number) => device(viewport.indexToX(first + entry))
  const rows = Array.from({ length: device(plotHeight) }, (_, k) => device(plotTop) + k)

  return {
    ...test,
    first,
    plotTop,
    plotHeight,
    pixel,
    columnOf,
    /** At this entry's bar; `share` is 0 at the plot's top and 1 at its bottom. */
    inkAt: (entry: number, share: number) => nameInk(pixel(columnOf(entry), device(plotTop + share * plotHeight))),
    /** Between which shares of the plot's height the entry's column shows mostly this colour; empty where it does not. */
    extentOf(color: string, entry: number): number[] {
      const { r, g, b } = parseRgba(color)!
      const isNear = (y: number) =>
        pixel(columnOf(entry), y).every((channel, k) => Math.abs(channel - [r, g, b][k]!) < 60)
      const found = rows.filter(isNear)
      return found.length ? [found[0]!, found.at(-1)! + 1].map((y) => (y - rows[0]!) / rows.length) : []
    },
  }
}

/** "red" for the full colour, "red 0.44" for a tint, "none" for the ground. */
function nameInk(channels: number[]): string {
  const strongest = Math.max(...channels)
  if (strongest === 0) return 'none'
  if (channels.filter(Boolean).length > 1) return `#${channels.map((c) => c.toString(16).padStart(2, '0')).join('')}`
  const name = ['red', 'green', 'blue'][channels.indexOf(strongest)]!
  return strongest === 255 ? name : `${name} ${Number((strongest / 255).toFixed(2))}`
}
