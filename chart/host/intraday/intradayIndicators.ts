// The panels below the intraday view's price: where they lie, and what the indicators draw in them.
import { indicatorColors, paletteColor } from '#chart/engine/color/indicatorColors.ts'
import { indicatorReadoutItems, shownSeriesOf } from '#chart/engine/legend/readouts/indicatorReadoutItems.ts'
import { subIndicatorCallOf } from '#chart/engine/panels/indicators/subIndicatorTable.ts'
import { indicatorPanelTitle } from '#chart/indicators/catalogue/indicatorNames.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import type { SlotValues } from './intraDayUtils.ts'

/** Percent of the view's height. */
const HEIGHTS = { end: 96, mainWithOnePanel: 76, mainLeast: 42, perPanel: 14, belowMain: 2, betweenPanels: 1 }
/**
 * Opacity of a histogram bar that does not grow away from zero; its hue still tells the sign.
 */
const FADED_BAR_ALPHA = 0.38

/** Percent of the view's height. */
export interface IntradayPanelLayout {
  /**
   * Where the price pane ends. The first panel starts `belowMain` percent further down.
   */
  mainEnd: number
  /**
   * One entry for each panel from the top down, the volume panel included. The axis builders take
   * their number of panels from this list, so its length must match the grids that the series
   * refer to.
   */
  panelTops: number[]
  panelHeights: number[]
  /**
   * When set, panel 0 is the volume panel and the indicators begin at panel 1.
   */
  showVolume: boolean
  /** The number of panels above the first indicator's. */
  indicatorPanelOffset: 0 | 1
}

/** Its values are aligned with the plot's bars. */
export interface IntradayIndicator {
  /**
   * `type` and `params` choose which series of the result are drawn, and `style` gives colours,
   * widths and visibility by line number.
   */
  config: IndicatorConfig
  /**
   * Each list in `values` is read by bar index, not by slot, so it must run parallel to the bars
   * that `barIndices` points into.
   */
  result: IndicatorResult
}

interface PanelScene {
  layout: IntradayPanelLayout
  theme: ThemeConfig
}

/**
 * Shares out the height below the price. Each panel after the first takes 14 percent from the
 * price pane, until that reaches its least height at the fourth. Volume and two indicators make
 * three panels: the price ends at max(42, 76 − 28) = 48, each panel is (96 − 48 − 2 − 2) / 3 ≈
 * 14.67 high, and the tops are 50, 65.67 and 81.33, so the last one ends at 96.
 */
export function computeIntradayPanelLayout(indicatorCount: number, showVolume = true): IntradayPanelLayout {
  const { end, mainWithOnePanel, mainLeast, perPanel, belowMain, betweenPanels } = HEIGHTS
  const indicatorPanelOffset = showVolume ? 1 : 0
  const count = indicatorCount + indicatorPanelOffset
  const mainEnd = count === 0 ? end : Math.max(mainLeast, mainWithOnePanel - (count - 1) * perPanel)
  // With no panels this divides by zero, but the result goes nowhere, since both lists are then
  // empty.
  const height = (end - mainEnd - belowMain - (count - 1) * betweenPanels) / count
  const panelTops = Array.from({ length: count }, (_, panel) => mainEnd + belowMain + panel * (height + betweenPanels))
  return { mainEnd, panelTops, panelHeights: panelTops.map(() => height), showVolume, indicatorPanelOffset }
}

/**
 * Turns each indicator's values, which are kept by bar, into chart series that are kept by slot.
 * An indicator's place in the list decides its panel, so `buildIntradayIndicatorTitles` must get
 * the same order and layout.
 */
export function buildIntradayIndicatorSeries(
  indicators: readonly IntradayIndicator[],
  barIndices: readonly number[],
  { layout, theme }: PanelScene,
) {
  return indicators.flatMap(({ config: { type, params, style }, result }, panel) => {
    // Grid 0 is the price pane. With volume shown, the first indicator gets grid 2, and with it y
    // axis 3.
    const grid = panel + 1 + layout.indicatorPanelOffset
    const colors = indicatorColors(type, colorsOf(type, style.colors), theme)
    // A series without a single finite value is left out altogether.
    const lines = shownSeriesOf(result.values, { type, params }).filter(({ key }) =>
      result.values[key]!.some(Number.isFinite),
    )
    return lines.map(({ key, label }, line) => {
      const values = result.values[key]!
      const isShown = style.lineVisibility?.[line] !== false
      // A slot without a bar has index −1, which reads `undefined` and so becomes null. A hidden
      // line keeps its series, with null in each slot.
      const data = barIndices.map((index) => (isShown && Number.isFinite(values[index]) ? values[index]! : null))
      // The price pane has two y axes.
      const place = {
        id: `${grid}-${key}`,
        name: label === type ? type : `${type} ${label}`,
        xAxisIndex: grid,
        yAxisIndex: grid + 1,
      }
      // A histogram returns early: its colours come from the theme by sign, so the line colours
      // and widths below do not apply to it.
      if (isHistogram(type, key, theme)) return { ...place, ...histogram(data, theme) }
      const color = colors[line] ?? paletteColor(line)
      // A width of its own counts even when it is 0, whereas a shared width of 0 falls back to 1.
      const width = style.lineWidths?.[line] ?? (style.lineWidth || 1)
      return {
        ...place,
        type: 'line',
        data,
        symbol: 'none',
        connectNulls: true,
        itemStyle: { color },
        lineStyle: { color, width, type: style.lineStyles?.[line] ?? 'solid' },
        emphasis: { focus: 'series' },
      }
    })
  })
}

/**
 * Writes each panel's title with the figures of the bar at `barIndex`, placed just below the
 * panel's top edge. Unlike the series, it takes a bar index and not a slot.
 */
export function buildIntradayIndicatorTitles(
  indicators: readonly IntradayIndicator[],
  barIndex: number,
  { layout, theme, priceDecimals }: PanelScene & { priceDecimals: number },
) {
  const { textSecondary } = theme.colors
  return indicators.map(({ config, result }, panel) => {
    const items = indicatorReadoutItems(result.values, barIndex, config.style.colors, config, { theme, priceDecimals })
    // Each figure needs a rich-text style of its own to have its own colour. The names `value0`,
    // `value1` and so on must match those written into `text` below.
    const valueStyles = items.map(({ color }, at) => [`value${at}`, { color, fontSize: 12, fontWeight: 500 }])
    return {
      left: 52,
      top: `${layout.panelTops[panel + layout.indicatorPanelOffset]! + 0.25}%`,
      padding: [0, 0, 0, 20],
      text: `{name|${indicatorPanelTitle(config.type)}}${items.map(({ label, displayValue }, at) => `{label|  ${label} }{value${at}|${displayValue}}`).join('')}`,
      textStyle: {
        rich: {
          name: { color: textSecondary, fontSize: 12, fontWeight: 500 },
          label: { color: textSecondary, fontSize: 12, fontWeight: 400 },
          ...Object.fromEntries(valueStyles),
        },
      },
    }
  })
}

/**
 * An empty list of own colours means the type's defaults. A type without metadata gives an empty
 * list, and the series then take palette colours.
 */
function colorsOf(type: string, own: readonly string[]): readonly string[] {
  return own.length > 0 ? own : (getIndicatorMeta(type)?.defaultColors ?? [])
}

/**
 * Either sign is enough: "hist" in the series key, in any case, or a panel operation whose name
 * ends in "Histogram".
 */
function isHistogram(type: string, key: string, theme: ThemeConfig): boolean {
  return /hist/i.test(key) || !!subIndicatorCallOf({ type }, theme)?.operation.endsWith('Histogram')
}

/** A bar that grows away from zero has the full colour. */
function histogram(values: SlotValues, { colors }: ThemeConfig) {
  const data = values.map((value, slot) => {
    if (value === null) return null
    // The first slot, and one that follows a gap, compare with NaN. Both comparisons are then
    // false, so such a bar is faded.
    const previous = values[slot - 1] ?? NaN
    const color = value >= 0 ? colors.bullish : colors.bearish
    // 0.2 followed by 0.5 grows, and so does −0.2 followed by −0.5. 0.5 followed by 0.3 shrinks
    // and is faded.
    const grows = value >= 0 ? value > previous : value < previous
    return { value, itemStyle: { color: grows ? color : withAlpha(color, FADED_BAR_ALPHA) } }
  })
  const lineStyle = { color: withAlpha(colors.textSecondary, 0.42), width: 1, type: 'dashed' }
  // The zero line belongs to the series itself, and takes no part in pointer events.
  const markLine = { silent: true, symbol: 'none', label: { show: false }, lineStyle, data: [{ yAxis: 0 }] }
  return { type: 'bar', data, barMaxWidth: 5, emphasis: { disabled: true }, markLine }
}
