// An instance keeps its look as one list for each property. The style tab edits it line by line.
import { hasPeriodList } from '#chart/indicators/catalogue/finalizeIndicatorParams.ts'
import type { IndicatorLineStyle, IndicatorParams, IndicatorStyle } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { mapDefaultIndicatorColors } from '#packages/core/indicators/mapDefaultIndicatorColors.ts'
import { formatRgba, parseRgba } from '#packages/core/theme/colorText.ts'

const FALLBACK_LINE_COLORS = ['#f5a623', '#2196f3', '#e91e63', '#9c27b0', '#00bcd4', '#4caf50', '#ff5722', '#795548']

/** These types draw their second line dashed unless the instance says otherwise. */
const TYPES_WITH_DASHED_SIGNAL =
  'SLOWKD STOCHRSI KST FISHER TSI RVI QQE WAVETREND SMIERGODIC RS SMI PMO WOODIES_CCI'.split(' ')

export interface LineStyleEntry {
  visible: boolean
  color: string
  lineWidth: number
  lineStyle: IndicatorLineStyle
}

export function lineStylesFromStyle(style: IndicatorStyle): LineStyleEntry[] {
  return style.colors.map((color, index) => ({
    visible: style.lineVisibility?.[index] !== false,
    color,
    lineWidth: style.lineWidths?.[index] ?? style.lineWidth,
    lineStyle: style.lineStyles?.[index] ?? 'solid',
  }))
}

export function defaultLineStyles(entry: IndicatorMeta): LineStyleEntry[] {
  return entry.defaultColors.map((_, index) => defaultLineStyle(entry, index))
}

export function defaultLineStyle(entry: IndicatorMeta, index: number): LineStyleEntry {
  return {
    visible: true,
    color: entry.defaultColors[index] ?? FALLBACK_LINE_COLORS[index % FALLBACK_LINE_COLORS.length]!,
    lineWidth: entry.defaultLineWidths?.[index] ?? 1,
    lineStyle: 'solid',
  }
}

export function lineCountFor(type: string, { periods }: IndicatorParams, count: number): number {
  return Math.max(1, hasPeriodList(type) && Array.isArray(periods) ? periods.length : count)
}

/** Returns at least `count` lines as the chart draws them: where the colours run out, they start again. */
export function drawnLineStyles(style: IndicatorStyle, entry: IndicatorMeta, count: number): LineStyleEntry[] {
  const given = style.colors.length > 0 ? style.colors : entry.defaultColors
  const colors = Array.from({ length: Math.max(count, given.length) }, (_, index) => given[index % given.length]!)
  const lines = lineStylesFromStyle({ ...style, colors })
  if (lines[1] && TYPES_WITH_DASHED_SIGNAL.includes(entry.type)) lines[1].lineStyle = style.lineStyles?.[1] ?? 'dashed'
  return lines
}

/** Writes only the lists that the patch concerns, so that every other colour stays the catalogue's. */
export function withLineStyle(
  style: IndicatorStyle,
  entry: IndicatorMeta,
  index: number,
  patch: Partial<LineStyleEntry>,
): IndicatorStyle {
  const lines = drawnLineStyles(style, entry, index + 1)
  Object.assign(lines[index]!, patch, patch.color && { color: asChosen(patch.color, entry.defaultColors[index]) })
  return {
    ...style,
    ...('color' in patch && { colors: lines.map((line) => line.color) }),
    ...('visible' in patch && { lineVisibility: lines.map((line) => line.visible) }),
    ...('lineWidth' in patch && { lineWidths: lines.map((line) => line.lineWidth) }),
    ...('lineStyle' in patch && { lineStyles: lines.map((line) => line.lineStyle) }),
  }
}

/**
 * Takes the look of periods that have gone out of the lists, so that every other line keeps its own and a later period
 * starts afresh. Both lists are as typed: on the way to "100" a field may repeat another one.
 */
export function withoutGoneLines(
  style: IndicatorStyle,
  { type, defaultColors }: IndicatorMeta,
  { periods: before }: IndicatorParams,
  { periods: after }: IndicatorParams,
): IndicatorStyle {
  if (!hasPeriodList(type) || !Array.isArray(before) || !Array.isArray(after) || after.length >= before.length)
    return style
  const missing = before.flatMap((period, index) => (after.includes(period) ? [] : index))
  const gone = new Set(missing.slice(after.length - before.length))
  const count = Math.max(style.colors.length || defaultColors.length, before.length)
  return withLinesAt(
    style,
    { type, defaultColors },
    Array.from({ length: count }, (_, line) => line).filter((line) => !gone.has(line)),
  )
}

/**
 * The look after the periods were set as a whole: a line keeps its own wherever its period stands now, a period in the place
 * of another one takes over that look, and any other new line gets a colour that no line has.
 */
export function withLooksOfPeriods(
  style: IndicatorStyle,
  entry: IndicatorMeta,
  params: IndicatorParams,
  set: IndicatorParams,
): IndicatorStyle {
  const [before, after] = [params['periods'], set['periods']]
  const left = withColorsFor(withoutGoneLines(style, entry, params, set), entry, set)
  if (!hasPeriodList(entry.type) || !Array.isArray(before) || !Array.isArray(after)) return left
  const added = after.filter((period) => !before.includes(period))
  const inPlace = before.flatMap((period) => (after.includes(period) ? period : (added.shift() ?? [])))
  const places = after.map((period) => [...inPlace, ...added].indexOf(period))
  return places.every((place, line) => place === line) ? left : withLinesAt(left, entry, places)
}

/** The looks of the lines at these places, in this order. */
function withLinesAt(
  style: IndicatorStyle,
  { type, defaultColors }: Pick<IndicatorMeta, 'type' | 'defaultColors'>,
  places: readonly number[],
): IndicatorStyle {
  const { colors, lineWidth, lineWidths, lineVisibility, lineStyles } = style
  // The chart draws a catalogue colour calmer only in its own place, so a line takes along the colour that it was drawn in.
  const calmer = mapDefaultIndicatorColors(type, defaultColors)
  const drawn = (colors.length > 0 ? colors : defaultColors).map((color, index) =>
    color === defaultColors[index] ? calmer[index]! : color,
  )
  return {
    ...style,
    colors: places.map((place, index) => asChosen(drawn[place % drawn.length]!, defaultColors[index])),
    ...(lineWidths && { lineWidths: places.map((place) => lineWidths[place] ?? lineWidth) }),
    ...(lineVisibility && { lineVisibility: places.map((place) => lineVisibility[place] ?? true) }),
    ...(lineStyles && { lineStyles: places.map((place) => lineStyles[place] ?? 'solid') }),
  }
}

/** Gives each new period of a moving average a colour that no other line has. */
export function withColorsFor(style: IndicatorStyle, entry: IndicatorMeta, params: IndicatorParams): IndicatorStyle {
  const lines = style.colors.length > 0 ? lineStylesFromStyle(style) : defaultLineStyles(entry)
  const count = lineCountFor(entry.type, params, lines.length)
  if (count <= lines.length) return style
  const colors = lines.map(({ color }) => color)
  while (colors.length < count) colors.push(unusedColor(colors, entry))
  return { ...style, colors }
}

/** The catalogue's colour for the next line, unless one that has moved up there since a period went has it already. */
function unusedColor(colors: readonly string[], entry: IndicatorMeta): string {
  const { type, defaultColors } = entry
  const drawn = mapDefaultIndicatorColors(type, defaultColors)
  const drawnAs = (color: string) => drawn[defaultColors.indexOf(color)] ?? color
  const used = new Set(colors.map(drawnAs))
  const next = defaultLineStyle(entry, colors.length).color
  return [next, ...drawn, ...FALLBACK_LINE_COLORS].find((color) => !used.has(drawnAs(color))) ?? next
}

/** The chart takes the catalogue's colour for "not chosen" and draws a calmer one. Another spelling keeps it as it is. */
function asChosen(color: string, catalogueColor: string | undefined): string {
  const rgba = color === catalogueColor && parseRgba(color)
  return rgba ? formatRgba(rgba, 1) : color
}
