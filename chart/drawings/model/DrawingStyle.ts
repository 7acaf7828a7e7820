import type { IndicatorLineStyle } from '#packages/core/indicators/IndicatorConfig.ts'
import { PRICE_SOURCES, type PriceSourceName } from '#packages/core/indicators/priceSources.ts'
import { splitCustomTimeframe } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, isJsonObject, isOneOf, listOf } from '#packages/core/records/readFields.ts'

/** Stands for the theme's text colour. */
export const AUTO_COLOR = 'auto'
export const DRAWING_LINE_STYLES = ['solid', 'dashed', 'dotted'] as const
export const MAX_VWAP_BANDS = 3

/** Timeframe id to whether the drawing shows there. "*" stands for all others, and what is not named shows. */
export type TimeframeVisibility = Readonly<Record<string, boolean>>

/** The timeframes that the user has made. */
export type OwnTimeframes = readonly { id: string }[]

/** A drawing's look. It is replaced, never changed in place. Fields that no class reads are kept. */
export type DrawingStyle = {
  lineColor: string
  lineWidth: number
  lineStyle: IndicatorLineStyle
  /** A fill is painted only with both a colour and an opacity above 0. */
  fillColor?: string
  fillOpacity?: number
  fibFillOpacity?: number
  fontSize?: number
  /** The line's colour when absent. */
  fontColor?: string
  extendLeft: boolean
  extendRight: boolean
  showLabel: boolean
  showChannelMidline: boolean
  fibReverse: boolean
  textBackgroundVisible: boolean
  textBorderVisible: boolean
  textWrap: boolean
  textBackgroundColor?: string
  textBackgroundOpacity?: number
  textBorderColor?: string
  vwapSource?: PriceSourceName
  vwapBands?: number
  timeframeVisibility?: TimeframeVisibility | undefined
}

export interface FibLevel {
  value: number
  visible: boolean
  color?: string
}

/** It holds every switch, so that a saved drawing or look also says which ones are off. */
export const FACTORY_STYLE: Readonly<DrawingStyle> = {
  lineColor: AUTO_COLOR,
  lineWidth: 2,
  lineStyle: 'solid',
  fillColor: AUTO_COLOR,
  fillOpacity: 0.1,
  fontSize: 12,
  extendLeft: false,
  extendRight: false,
  showLabel: false,
  showChannelMidline: true,
  fibReverse: false,
  textBackgroundVisible: false,
  textBorderVisible: false,
  textWrap: true,
}

const COLOR_TEXT = /^(?:|[a-z]{3,20}|#[\da-f]{3,8}|(?:rgb|hsl)a?\([\d\s.,%/-]{5,40}\))$/i

const color = (value: unknown) => (typeof value === 'string' && COLOR_TEXT.test(value) ? value : undefined)
const flag = (value: unknown) => (typeof value === 'boolean' ? value : undefined)
const between = (least: number, most: number) => (value: unknown) =>
  isFiniteNumber(value) && value >= least && value <= most ? value : undefined

/** Each returns the value to use, or undefined for one that cannot be used. */
const FIELD_READERS: Record<Exclude<keyof DrawingStyle, 'timeframeVisibility'>, (value: unknown) => unknown> = {
  lineColor: color,
  fillColor: color,
  fontColor: color,
  textBackgroundColor: color,
  textBorderColor: color,
  lineWidth: between(0.1, 100),
  fontSize: between(4, 200),
  lineStyle: (value) => (isOneOf(value, DRAWING_LINE_STYLES) ? value : undefined),
  fillOpacity: between(0, 1),
  fibFillOpacity: between(0, 1),
  textBackgroundOpacity: between(0, 1),
  extendLeft: flag,
  extendRight: flag,
  showLabel: flag,
  showChannelMidline: flag,
  fibReverse: flag,
  textBackgroundVisible: flag,
  textBorderVisible: flag,
  textWrap: flag,
  vwapSource: (value) => (isOneOf(value, PRICE_SOURCES) ? value : 'hlc3'),
  vwapBands: (value) => (isFiniteNumber(value) ? clamp(Math.round(value), 0, MAX_VWAP_BANDS) : 0),
}

/** Keeps the usable fields of a look, without the timeframes, which belong to one drawing. Null when none is left. */
export function sanitizeDrawingStyle(given: unknown): Partial<DrawingStyle> | null {
  const fields = fieldsOf(given)
  const style: Record<string, unknown> = {}
  for (const [name, read] of Object.entries(FIELD_READERS)) {
    const value = fields[name] === undefined ? undefined : read(fields[name])
    if (value !== undefined) style[name] = value
  }
  return Object.keys(style).length > 0 ? style : null
}

/** Lays outside data over a style. A known field with an unusable value, such as a width of 10⁹, is left out. */
export function mergeDrawingStyle(style: DrawingStyle, given: unknown): DrawingStyle {
  const others = Object.entries(fieldsOf(given)).filter(([name]) => !Object.hasOwn(FIELD_READERS, name))
  return { ...style, ...Object.fromEntries(others), ...sanitizeDrawingStyle(given) }
}

/** Whether a drawing belongs on the timeframe. One that has outlived its own ones shows on all, like an indicator. */
export function isShownOnTimeframe(
  visibility: TimeframeVisibility | undefined,
  timeframe: string,
  ownTimeframes: OwnTimeframes,
): boolean {
  if (!visibility || (visibility[timeframe] ?? visibility['*']) !== false) return true
  return visibility[timeframe] !== false && hasOutlivedTimeframes(visibility, ownTimeframes)
}

/** Whether all the timeframes on which alone a drawing was to show were the user's own and have been deleted. */
export function hasOutlivedTimeframes(
  visibility: TimeframeVisibility | undefined,
  ownTimeframes: OwnTimeframes,
): boolean {
  if (visibility?.['*'] !== false) return false
  const chosen = Object.keys(visibility).filter((id) => visibility[id])
  const isDeleted = (id: string) => splitCustomTimeframe(id) !== null && !ownTimeframes.some((own) => own.id === id)
  return chosen.length > 0 && chosen.every(isDeleted)
}

/** Returns copies of the levels that have a number as their value. */
export function readFibLevels(given: unknown): FibLevel[] {
  return listOf(given).flatMap((level) => {
    if (!isJsonObject(level) || !isFiniteNumber(level['value'])) return []
    const ownColor = typeof level['color'] === 'string' && { color: level['color'] }
    return [{ value: level['value'], visible: level['visible'] !== false, ...ownColor }]
  })
}
