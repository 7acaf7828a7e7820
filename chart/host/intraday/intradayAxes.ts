import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import { formatChartPercent } from '#app/i18n/numbers/percent.ts'
import { percentFromBase } from '#packages/core/instruments/prices/priceChange.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import type { IntradayPanelLayout } from './intradayIndicators.ts'
import type { AxisSeries } from './intraDayUtils.ts'

/** The labelled minutes of a single day. */
const TIME_LABELS = {
  CN: ['09:30', '10:30', '11:30', '14:00', '15:00'],
  HK: ['09:30', '11:00', '12:00', '14:30', '16:00'],
}
/** Shares of the base: the least that shows on either side of it, and the room beyond the furthest price. */
const RANGE = { least: 0.002, margin: 0.08 }
/** Between the base and either end of the price axis. */
const LABEL_INTERVALS = 2

export interface IntradayScene {
  series: AxisSeries
  market: keyof typeof TIME_LABELS
  dayCount: number
  base: number
  layout: IntradayPanelLayout
  theme: ThemeConfig
  priceDecimals: number
  formatPrice: (price: number | null | undefined) => string
}

/** One axis for each pane, of which the lowest has the labels. */
export function buildIntradayXAxes({ series, market, dayCount, layout, theme: { colors } }: IntradayScene) {
  const isLabelled = (_slot: number, label: string) =>
    dayCount > 1 ? label.endsWith(' 09:30') : TIME_LABELS[market].includes(label)
  const formatter = (label: string) => (dayCount > 1 ? label.slice(5, 10).replace('-', '/') : label)
  return Array.from({ length: layout.panelTops.length + 1 }, (_, gridIndex) => {
    const isLowest = gridIndex === layout.panelTops.length
    return {
      type: 'category',
      gridIndex,
      data: series.axis,
      boundaryGap: false,
      // Otherwise a pane of bars is inset by half a bar, and its minutes no longer lie below those of the price.
      containShape: false,
      axisTick: { show: false },
      axisLine: { onZero: false, lineStyle: { color: colors.border } },
      axisLabel: {
        show: isLowest,
        interval: isLabelled,
        formatter,
        color: colors.textSecondary,
        fontSize: 12,
        margin: 6,
      },
      splitLine: { show: true, interval: isLabelled, lineStyle: gridLine(colors.grid) },
      axisPointer: { label: { show: isLowest } },
    }
  })
}

/** The price pane has two axes: prices at the left, and the change from the base at the right. */
export function buildIntradayYAxes(scene: IntradayScene) {
  const { base, layout, formatPrice } = scene
  const { colors } = scene.theme
  const range = priceRange(scene)
  const label = { color: colors.textSecondary, fontSize: 11 }
  const formatChange = (price: number) => (base > 0 ? formatChartPercent(percentFromBase(price, base)) : '')
  const axis = (gridIndex: number, format: (value: number) => string) => ({
    type: 'value',
    gridIndex,
    axisLabel: { ...label, formatter: format },
    axisPointer: { label: { formatter: ({ value }: { value: number }) => format(value) } },
    splitLine: { lineStyle: gridLine(colors.grid) },
  })
  const changeColor = (price: string) => {
    // The middle label is a sum of intervals, which may miss the base by a rounding error.
    if (Math.abs(Number(price) - base) <= base * 1e-9) return colors.textSecondary
    return Number(price) > base ? colors.bullish : colors.bearish
  }
  const panels = layout.panelTops.map((_, panel) => {
    const compact = axis(panel + 1, (value) => withRealMinus(formatCompactAmount(value)))
    if (layout.showVolume && panel === 0)
      return { ...compact, min: 0, axisLabel: { show: false }, splitLine: { show: false } }
    // The labels at a panel's edges would touch those of its neighbours.
    return {
      ...compact,
      scale: true,
      splitNumber: 2,
      axisLabel: { ...compact.axisLabel, showMaxLabel: false, hideOverlap: true },
    }
  })
  return [
    { ...axis(0, formatPrice), ...range },
    {
      ...axis(0, formatChange),
      ...range,
      position: 'right',
      axisLabel: { ...label, formatter: formatChange, color: changeColor },
      splitLine: { show: false },
    },
    ...panels,
  ]
}

/**
 * The range lies evenly around the base. The averages lie within the prices, and need no look. Between two labels lie
 * whole price steps, or those of a cheap share would repeat themselves.
 */
function priceRange({ series: { prices }, base, priceDecimals }: IntradayScene) {
  let reach = base * RANGE.least
  for (const price of prices) if (price !== null) reach = Math.max(reach, Math.abs(price - base))
  if (reach <= 0) return {}
  const step = 10 ** -priceDecimals
  const interval = Math.ceil((reach * (1 + RANGE.margin)) / LABEL_INTERVALS / step) * step
  return { min: base - LABEL_INTERVALS * interval, max: base + LABEL_INTERVALS * interval, interval }
}

function gridLine(color: string) {
  return { color, type: [2, 4] }
}
