// The usual names that this engine doesn't know, and what gives the same here.
import { lastPart } from '#pine/interpreter/surveyNames.ts'

const SECONDS_OF_TIMEFRAME =
  'timeframe.multiplier * (timeframe.isminutes ? 60 : timeframe.isdaily ? 86400 : timeframe.isweekly ? 604800 : 2592000)'

const TRANSPARENT_COLOR = 'color.new(color, transp)'

const BY_NAME = new Map(
  Object.entries({
    security: 'request.security(symbol, timeframe, expression)',
    iff: 'condition ? a : b',
    heikinashi: 'ticker.heikinashi(symbol)',
    tickerid: 'syminfo.tickerid',
    time_tradingday: 'time("D")',
    isintraday: 'timeframe.isintraday',
    isdaily: 'timeframe.isdaily',
    isweekly: 'timeframe.isweekly',
    ismonthly: 'timeframe.ismonthly',
    isdwm: 'timeframe.isdwm',
    color: TRANSPARENT_COLOR,
    integer: 'input.integer',
    float: 'input.float',
    bool: 'input.bool',
    resolution: 'input.resolution',
    'session.isfirstbar': 'timeframe.change("D")',
    'session.isfirstbar_regular': 'timeframe.change("D")',
  }),
)

/** These are also called as methods, as in `l.set_x2(x)`. */
const BY_METHOD = new Map(
  Object.entries({
    set_x1: 'line.set_xy1(l, x, line.get_y1(l))',
    set_y1: 'line.set_xy1(l, line.get_x1(l), y)',
    set_x2: 'line.set_xy2(l, x, line.get_y2(l))',
    set_y2: 'line.set_xy2(l, line.get_x2(l), y)',
    set_lefttop: 'box.set_left(b, left), box.set_top(b, top)',
    set_rightbottom: 'box.set_right(b, right), box.set_bottom(b, bottom)',
  }),
)
const CELL_SETTER = /^cell_set_/

const LOG = /^log\.\w+$/
const MATH = /^math\./
/** For methods of drawings and arrays that are often given more than they take. */
const METHODS_WITH_EXTRA_ARGUMENT = new Map(
  Object.entries({
    set_xloc: 'line.set_xloc(l, xloc), line.set_xy1(l, x1, y1), line.set_xy2(l, x2, y2)',
    max: 'a.get(a.sort_indices(order.descending).get(n))',
    min: 'a.get(a.sort_indices(order.ascending).get(n))',
  }),
)

/** An average from the last anchor on, by itself or between its bands. */
const ANCHORED_VWAP = 'math.sum(source * volume, n) / math.sum(volume, n)'
const BARS_SINCE_ANCHOR = 'n = ta.barssince(anchor) + 1'
const VARIANCE = 'math.sum(source * source * volume, n) / math.sum(volume, n) - v * v'
const ANCHOR_ONLY = 2

export function suggestionForExtraArgument(
  functionName: string,
  argumentCount: number,
  argumentName?: string,
): string | undefined {
  // Scripts up to version 4 give outputs a transparency of their own.
  if (argumentName === 'transp') return TRANSPARENT_COLOR
  if (functionName === 'ta.vwap') {
    const average = `${BARS_SINCE_ANCHOR}, v = ${ANCHORED_VWAP}`
    return argumentCount <= ANCHOR_ONLY
      ? average
      : `${average}, band = multiplier * math.sqrt(math.max(${VARIANCE}, 0))`
  }
  if (LOG.test(functionName)) return `${functionName}(str.format("{0}", value))`
  return MATH.test(functionName) ? undefined : METHODS_WITH_EXTRA_ARGUMENT.get(lastPart(functionName))
}

export function suggestionFor(unknownName: string, argumentCount = 0): string | undefined {
  // Of another timeframe than the chart's, nothing gives the length.
  if (unknownName === 'timeframe.in_seconds') return argumentCount === 0 ? SECONDS_OF_TIMEFRAME : undefined
  const method = unknownName.slice(unknownName.lastIndexOf('.') + 1)
  return (
    BY_NAME.get(unknownName) ??
    BY_METHOD.get(method) ??
    (CELL_SETTER.test(method) ? 'table.cell(t, column, row, text, text_color = …, bgcolor = …)' : undefined)
  )
}
