// `plotshape`, `plotchar` and `plotarrow`: marks on the bars where a condition holds.
import { byEdition } from '#packages/core/markets/edition.ts'
import type { PineShapeOutput } from '#packages/core/scripts/pineOutputs.ts'
import type { Track } from '#pine/interpreter/run/PlotOutputs.ts'
import {
  builtin,
  type BuiltinCallContext,
  type PineBuiltinHandler,
  type PineBuiltinTable,
} from '#pine/runtime/PineBuiltin.ts'
import { pineBool, pineNum } from '#pine/runtime/values/conversions.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'
import { CallSiteOutputs } from './CallSiteOutputs.ts'
import {
  colorOf,
  flagOf,
  isHidden,
  offsetOf,
  paramsOf,
  plotNumber,
  resolveAlias,
  SHAPE_LOCATION_ALIASES,
  SHAPE_SIZE_ALIASES,
  SHAPE_STYLE_ALIASES,
  textOf,
  withTransparencyAt,
} from './plotArguments.ts'

type ShapeTrack = Track<PineShapeOutput>

/**
 * These fields go into the output when it is made. On later calls they decide no more than whether
 * the mark is drawn at all.
 */
type MarkLooks = Pick<PineShapeOutput, 'style' | 'text'>

/** What `plotshape` and `plotchar` do differently. Their third argument is a style for one and a character for the other. */
interface MarkKind {
  idPrefix: string
  defaultTitle: string
  /** Returns nothing for a mark that can't be seen. */
  looksOf(third: PineArgument, text: PineArgument, title: PineArgument): MarkLooks | undefined
  /**
   * Gives the value of the call itself. It is asked on the hidden path as well as the drawn one,
   * so hiding a mark does not change what the script computes.
   */
  resultOf(series: PineArgument, isMarked: boolean): PineArgument
}

const DEFAULT_COLOR = '#2962FF'
const DEFAULT_CHAR = '●'
/**
 * Decided once, when the module loads. Where it is true, `plotshape(true, "买")` shows "买" on the
 * mark.
 */
const IS_TITLE_THE_DEFAULT_TEXT = byEdition({ cn: true, global: false })

const SHAPE: MarkKind = {
  idPrefix: 'shape',
  defaultTitle: 'Shape',
  // Only a `text` that was left out falls back to the title; an explicit `na` arrives as null and
  // leaves the mark without a text. The final `||` turns an empty text into undefined too.
  looksOf: (style, text, title) => ({
    style: resolveAlias(SHAPE_STYLE_ALIASES, style) ?? 'circle',
    text: textOf(text === undefined && IS_TITLE_THE_DEFAULT_TEXT ? title : text) || undefined,
  }),
  resultOf: (_, isMarked) => isMarked,
}

const CHAR: MarkKind = {
  idPrefix: 'char',
  defaultTitle: 'Char',
  // An empty character is how people watch a value without drawing it.
  looksOf: (char, givenText) => {
    // A given `text` wins over the character, so an empty `text` hides the mark even when `char`
    // is set. The default character stands in when neither yields a text.
    const text = textOf(givenText ?? char) ?? DEFAULT_CHAR
    return text === '' ? undefined : { style: 'labelup', text }
  },
  // A missing or `na` series comes back as 0.
  resultOf: (series) => series ?? 0,
}

/**
 * `sign` is compared with `Math.sign` of the series, so the two rows cover every value above and
 * below zero.
 */
const ARROWS = [
  { sign: 1, style: 'arrowup', location: 'belowbar', defaultColor: '#089981' },
  { sign: -1, style: 'arrowdown', location: 'abovebar', defaultColor: '#ee6570' },
] as const

export function registerShapeFunctions(version: number): PineBuiltinTable {
  // Both functions share one parameter order apart from the name of the third, which lets
  // `bindMark` read either by position.
  const markParams = (third: string) =>
    paramsOf(`series title ${third} location color offset text textcolor _ size _ display _ _ force_overlay`)
  return {
    plotshape: withTransparencyAt(
      5,
      version,
      builtin(markParams('style'), (context) => bindMark(context, SHAPE)),
    ),
    plotchar: withTransparencyAt(
      5,
      version,
      builtin(markParams('char'), (context) => bindMark(context, CHAR)),
    ),
    plotarrow: withTransparencyAt(
      4,
      version,
      builtin(paramsOf('series title colorup colordown offset _ _ _ _ display _ _ force_overlay'), bindArrow),
    ),
  }
}

/** At the location "absolute" the series is a price, and every bar that has one is marked. */
function bindMark(context: BuiltinCallContext, kind: MarkKind): PineBuiltinHandler {
  const outputs = new CallSiteOutputs<ShapeTrack>(context, kind.idPrefix, kind.defaultTitle)
  return (
    series,
    title,
    third,
    givenLocation,
    givenColor,
    offset,
    text,
    givenTextColor,
    _editable,
    size,
    _showLast,
    display,
    _format,
    _precision,
    forceOverlay,
  ) => {
    const location = resolveAlias(SHAPE_LOCATION_ALIASES, givenLocation) ?? 'abovebar'
    // At "absolute" the test is for presence, not truth, so a price of 0 is still marked.
    const isMarked = location === 'absolute' ? series !== undefined && series !== null : pineBool(series)
    const looks = kind.looksOf(third, text, title)
    // Leaves before an output is looked up or made, so a call that is hidden on every bar adds no
    // shape to the chart.
    if (!looks || isHidden(display)) return kind.resultOf(series, isMarked)
    const color = colorOf(givenColor, DEFAULT_COLOR) ?? 'transparent'
    const textcolor = textOf(givenTextColor)
    // Style, text, location and size are read when the output is made and stay as they were. Later
    // calls write only the arrays for each bar below.
    const track =
      outputs.find(title) ??
      outputs.keep(
        context.run.plots.addShape({
          ...looks,
          title: outputs.title,
          location,
          color,
          // Older scripts give the size in the place of the offset.
          size: resolveAlias(SHAPE_SIZE_ALIASES, size ?? offset) ?? 'normal',
          textcolor,
          forceOverlay: flagOf(forceOverlay),
        }),
      )
    // Without a track, or with a negative slot, nothing is written, but the call still returns its
    // result.
    const slot = track ? track.claimSlot(offsetOf(offset)) : -1
    if (track && slot >= 0) {
      // `prices` is missing on some outputs, hence the check before the series is stored as a
      // price.
      const { conditions, prices, colors, textcolors } = track.output
      conditions[slot] = isMarked
      colors[slot] = color || null
      textcolors[slot] = textcolor || null
      if (prices) prices[slot] = plotNumber(series)
    }
    return kind.resultOf(series, isMarked)
  }
}

/** An output has one style and one location, so each direction has its own, made at its first arrow. */
function bindArrow(context: BuiltinCallContext): PineBuiltinHandler {
  const directions = ARROWS.map((arrow) => ({
    ...arrow,
    outputs: new CallSiteOutputs<ShapeTrack>(context, 'arrow', 'Arrow'),
  }))
  return (
    series,
    title,
    colorUp,
    colorDown,
    offset,
    _minHeight,
    _maxHeight,
    _editable,
    _showLast,
    display,
    _format,
    _precision,
    forceOverlay,
  ) => {
    // A series of 2.5 has sign 1 and takes the "arrowup" row; -3 takes "arrowdown". Zero and NaN
    // match neither row, since NaN equals nothing, so such a bar gets no arrow and the number is
    // handed back.
    const value = pineNum(series)
    if (isHidden(display)) return value
    const direction = directions.find(({ sign }) => sign === Math.sign(value))
    if (!direction) return value
    const { style, location, defaultColor, outputs } = direction
    // The value can't be zero here, so whatever is not above zero points down.
    const color = textOf(value > 0 ? colorUp : colorDown) ?? defaultColor
    const track =
      outputs.find(title) ??
      outputs.keep(
        context.run.plots.addShape({
          title: outputs.title,
          style,
          location,
          color,
          size: 'small',
          forceOverlay: flagOf(forceOverlay),
        }),
      )
    const slot = track ? track.claimSlot(offsetOf(offset)) : -1
    if (track && slot >= 0) {
      // Only bars with an arrow get this far, so no false is ever written. The colour is stored
      // for each bar because the output's own colour is that of its first arrow.
      track.output.conditions[slot] = true
      track.output.colors[slot] = color
    }
    return value
  }
}
