// How the plot family reads its arguments. A constant may arrive as "shape_circle", "shape.circle" or "circle".
import type {
  PineLineStyle,
  PinePlotStyle,
  PineShapeLocation,
  PineShapeSize,
  PineShapeStyle,
} from '#packages/core/scripts/pineOutputs.ts'
import { DISPLAYS } from '#pine/runtime/constants.ts'
import { builtin, type BuiltinCallContext, type ParameterNames, type PineBuiltin } from '#pine/runtime/PineBuiltin.ts'
import { isPineNa, pineBool, pineNum, pineOptNum, pineStr } from '#pine/runtime/values/conversions.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'

const MAX_TITLE_KEY_LENGTH = 64
const LAST_VERSION_WITH_TRANSPARENCY = 4

export const PLOT_STYLE_ALIASES = aliases<PinePlotStyle>(
  'plot_style_',
  ['line', 'stepline', 'histogram', 'columns', 'circles', 'cross', 'area', 'linebr'],
  { stepline_diamond: 'stepline', areabr: 'area' },
)
export const SHAPE_STYLE_ALIASES = aliases<PineShapeStyle>('shape_', [
  'triangleup',
  'triangledown',
  'circle',
  'cross',
  'diamond',
  'square',
  'flag',
  'arrowup',
  'arrowdown',
  'labelup',
  'labeldown',
])
export const SHAPE_LOCATION_ALIASES = aliases<PineShapeLocation>('location_', [
  'abovebar',
  'belowbar',
  'top',
  'bottom',
  'absolute',
])
export const SHAPE_SIZE_ALIASES = aliases<PineShapeSize>('size_', ['tiny', 'small', 'normal', 'large', 'huge'])
export const LINE_STYLE_ALIASES = aliases<PineLineStyle>('hline_style_', ['solid', 'dashed', 'dotted'])

/** The names are separated by blanks. A "_" is a position that is not read, or that has no name. */
export function paramsOf(names: string): ParameterNames {
  return names.split(' ').map((name) => (name === '_' ? '' : name))
}

/**
 * Up to version 4, the transparency has a position of its own, which newer scripts don't have. It is not read. A text
 * there stands for the size or the title, which a function takes in the place of the offset.
 */
export function withTransparencyAt(position: number, version: number, current: PineBuiltin): PineBuiltin {
  const { params, bind } = current
  if (version > LAST_VERSION_WITH_TRANSPARENCY || typeof params === 'function') return current
  return builtin(params.toSpliced(position, 0, 'transp'), (context) => {
    const handler = bind(context)
    return (...args) => handler(...args.toSpliced(typeof args[position] === 'string' ? position + 1 : position, 1))
  })
}

export function resolveAlias<Word>(table: ReadonlyMap<string, Word>, value: PineArgument): Word | undefined {
  return typeof value === 'string' ? (table.get(value) ?? table.get(value.replaceAll('.', '_'))) : undefined
}

export function plotNumber(value: PineArgument): number {
  return pineOptNum(value) ?? NaN
}

/** Returns the offset in bars. */
export function offsetOf(value: PineArgument): number {
  return value === undefined ? 0 : Math.floor(pineNum(value))
}

export function textOf(value: PineArgument): string | undefined {
  return value === null || value === undefined ? undefined : pineStr(value)
}

/** A colour of na means no colour on this bar. Only a colour that the call leaves out takes the default. */
export function colorOf(value: PineArgument, fallback: string): string | null {
  if (typeof value === 'string') return value
  return value === undefined ? fallback : isPineNa(value) ? null : pineStr(value)
}

/** Whether a `display` leaves out the pane. The chart shows an output nowhere else. */
export function isHidden(display: PineArgument): boolean {
  return typeof display === 'number' && (display & DISPLAYS.pane) === 0
}

/** A flag of an output is true or absent. */
export function flagOf(value: PineArgument): true | undefined {
  return pineBool(value) || undefined
}

/** One call site with one title has one id throughout a run. */
export function plotOutputId(prefix: string, { run, callSite }: BuiltinCallContext, title: string): string {
  const titleKey = (title || 'Plot').replace(/\W+/g, '_').slice(0, MAX_TITLE_KEY_LENGTH)
  return `${prefix}_${run.instanceId}_${callSite.key}_${titleKey}`
}

function aliases<Word extends string>(
  prefix: string,
  words: readonly Word[],
  synonyms: Record<string, Word> = {},
): ReadonlyMap<string, Word> {
  const entries = [...words.map((word) => [word, word] as const), ...Object.entries(synonyms)]
  return new Map(entries.flatMap(([text, word]) => [[text, word] as const, [prefix + text, word] as const]))
}
