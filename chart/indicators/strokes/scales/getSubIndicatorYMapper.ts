import type { IndexRange } from '#chart/indicators/strokes/seriesValues.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import {
  autoExtendedRange,
  centredRange,
  dataRange,
  extremesOf,
  panelScale,
  type ValueSpan,
  type ValueToY,
} from './panelScales.ts'

type Values = IndicatorResult['values']

const PERCENT: ValueSpan = { min: 0, max: 100 }

const SPANS = new Map<string, (values: Values, range: IndexRange) => ValueSpan | null>([
  ['MACD', ({ dif, dea, histogram }, range) => centredRange([dif, dea, histogram], range)],
  ['RSI', () => PERCENT],
  ['KDJ', ({ j }, range) => extremesOf([j], range, PERCENT)],
  ['CCI', ({ cci }, range) => autoExtendedRange([cci], range, { min: -200, max: 200 })],
  ['WILLR', ({ willr }, range) => autoExtendedRange([willr], range, { min: -100, max: 0 })],
  ['OBV', ({ obv }, range) => dataRange([obv], range)],
])

/**
 * The scale on which a panel draws its indicator, for marks that must sit on the line. Null for other types, and
 * where the panel is empty. It is upright: on an inverted scale, take 2 × top + height − y.
 */
export function getSubIndicatorYMapper(
  type: string,
  values: Values,
  range: IndexRange,
  top: number,
  height: number,
): ValueToY | null {
  const span = SPANS.get(type)?.(values, range)
  return span ? panelScale(span, { top, height }) : null
}
