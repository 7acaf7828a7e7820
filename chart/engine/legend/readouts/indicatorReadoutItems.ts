import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import type { ChartState } from '#chart/engine/context/ChartState.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { marketBreadthKey } from '#chart/engine/panels/indicators/subIndicatorTable.ts'
import type { IndicatorConfig, IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta, INDICATOR_OUTPUT_LINE_NAMES, SHOWN_SERIES } from '#packages/core/indicators/indicatorMeta.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { readoutColor } from './readoutColor.ts'
import { readoutLabel } from './readoutLabel.ts'

/** These series only steer the drawing, and hold no values to show. */
const UNSHOWN_KEYS: ReadonlySet<string> = new Set(['direction', 'sqzOn', 'sqzOff'])
/** These types have one line for each period that the user gives them. */
const MULTI_PERIOD_TYPES: ReadonlySet<string> = new Set(['MA', 'EMA', 'RAINBOW'])
const VOLUME_TYPES: ReadonlySet<string> = new Set([
  'OBV',
  'AD',
  'CHAIKIN',
  'PVT',
  'NETVOL',
  'CVD',
  'POCKETVOL',
  'WEIS_WAVE',
  'KLINGER',
  'ELDERFORCE',
])
/** Four decimals show almost nothing of a value below this, such as the MACD of a very cheap coin. */
const TINY_VALUE = 0.001

type ReadoutInstance = Pick<IndicatorConfig, 'type'> & Partial<Pick<IndicatorConfig, 'params' | 'style'>>
type ReadoutChart = Pick<ChartState, 'theme' | 'priceDecimals'>

/** One series at one bar, ready to be shown. */
export interface LegendValueItem {
  key: string
  label: string
  value: number
  displayValue: string
  color: string
}

/** Returns an indicator's values at one bar. A series that is empty there, or whose line is switched off, is left out. */
export function indicatorReadoutItems(
  values: IndicatorResult['values'],
  index: number,
  colors: readonly string[] | undefined,
  { type, params, style }: ReadoutInstance,
  chart: ReadoutChart,
): LegendValueItem[] {
  const lineColors = colors?.length ? colors : (getIndicatorMeta(type)?.defaultColors ?? [])
  return shownSeriesOf(values, { type, params }).flatMap(({ key, label, position }) => {
    const value = values[key]![index] ?? NaN
    if (!Number.isFinite(value) || style?.lineVisibility?.[position] === false) return []
    return {
      key,
      label,
      value,
      displayValue: formatIndicatorValue(type, value, chart),
      color: readoutColor({ type, values, key, position, index, colors: lineColors, style, theme: chart.theme }),
    }
  })
}

/** Returns the series of a result that hold values to show, each with its place among all of them. */
export function shownSeriesOf(values: IndicatorResult['values'], { type, params }: ReadoutInstance) {
  const allKeys = Object.keys(values)
  const names = MULTI_PERIOD_TYPES.has(type) ? undefined : INDICATOR_OUTPUT_LINE_NAMES.get(type)
  return getLegendSeriesKeys(type, values, params).flatMap((key) => {
    const position = allKeys.indexOf(key)
    if (UNSHOWN_KEYS.has(key) || (names && position >= names.length)) return []
    return { key, position, label: readoutLabel(type, key, names?.[position]) }
  })
}

export function formatIndicatorValue(type: string, value: number, chart: Pick<ReadoutChart, 'priceDecimals'>): string {
  if (type === 'NINE_TURN') return String(value)
  if (VOLUME_TYPES.has(type)) return withRealMinus(formatCompactAmount(value))
  if (getIndicatorMeta(type)?.category === 'overlay') return formatPrice(chart, value)
  const size = Math.abs(value)
  const priceDecimals = size >= 1 || size === 0 ? 2 : size >= TINY_VALUE ? 4 : Math.max(4, chart.priceDecimals)
  return formatPrice({ priceDecimals }, value)
}

function getLegendSeriesKeys(type: string, values: IndicatorResult['values'], params?: IndicatorParams): string[] {
  const shown = type === 'MKTBREADTH' ? [marketBreadthKey(params)] : SHOWN_SERIES.get(type)
  return shown ? shown.filter((key) => values[key]) : Object.keys(values)
}
