// Lines, boxes, labels, line fills and polylines. A function that is given something else than a live drawing of its
// kind does nothing and returns na.
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { builtin, pure, type PineBuiltin, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { Allowance } from '#pine/runtime/values/Allowance.ts'
import { pineBool, pineNum, pineOptNum, pineStr, pineWhole } from '#pine/runtime/values/conversions.ts'
import { elementsOf } from '#pine/runtime/values/PineArray.ts'
import { isChartPoint, type ChartPoint, type PineArgument, type PineValue } from '#pine/runtime/values/PineValue.ts'
import {
  deleteDrawing,
  isLiveLinefill,
  liveDrawing,
  type DrawingKind,
  type DrawingsByKind,
  type PineBox,
  type PineLabel,
  type PineLine,
  type PineLinefill,
} from './drawingObjects.ts'
import { colorOf, paramsOf } from './plotArguments.ts'

const BLUE = '#2962FF'
const WHITE = '#ffffff'
/**
 * The last two digits are the alpha, so this is fully transparent. It stands in for a colour of
 * na, because these fields hold text and not `null`.
 */
export const NO_COLOR = '#00000000'

/** For each field of a drawing, how an argument becomes its value. A constructor and the setters read alike. */
type FieldReaders<Drawing> = { [Field in Exclude<keyof Drawing, 'tag'>]: (value: PineArgument) => Drawing[Field] }

/** A coordinate of na stays na, which keeps the drawing out of the result. */
const coordinate = (value: PineArgument) => (value === undefined ? 0 : (pineOptNum(value) ?? null))
/**
 * A width left out or `null` becomes 1.
 */
const width = (value: PineArgument) => pineNum(value ?? 1)
const text = (fallback: string) => (value: PineArgument) => pineStr(value ?? fallback)
/**
 * A colour left out takes the fallback, while na becomes transparent: without an argument a line
 * is blue, and with na it can't be seen.
 */
const color = (fallback: string) => (value: PineArgument) => colorOf(value, fallback) ?? NO_COLOR

const SHARED_FIELDS = { xloc: text('xloc.bar_index'), forceOverlay: pineBool }

/**
 * The order of the keys matters here and in the tables below: `readFields` hands the first
 * argument to the first key, and so on. Moving a field means moving its name in the parameter text
 * as well.
 */
const LINE_FIELDS: FieldReaders<PineLine> = {
  x1: coordinate,
  y1: coordinate,
  x2: coordinate,
  y2: coordinate,
  color: color(BLUE),
  style: text('line_style_solid'),
  width,
  extend: text('none'),
  ...SHARED_FIELDS,
}

/**
 * The border colour is read as plain text, so leaving it out stores the word "na" and not a
 * transparent colour.
 */
const BOX_FIELDS: FieldReaders<PineBox> = {
  left: coordinate,
  top: coordinate,
  right: coordinate,
  bottom: coordinate,
  borderColor: text('na'),
  bgColor: color('#2962FF33'),
  borderWidth: width,
  extend: text('none'),
  text: text(''),
  textColor: color(WHITE),
  textSize: text('size_small'),
  textHalign: text('center'),
  textValign: text('center'),
  textWrap: text('wrap_none'),
  textFontFamily: text('font_family_default'),
  ...SHARED_FIELDS,
}

/**
 * The first eight fields, `x` to `tooltip`, are the ones that can also be given by position. Their
 * number must match `LABEL_POSITIONS`.
 */
const LABEL_FIELDS: FieldReaders<PineLabel> = {
  x: coordinate,
  y: coordinate,
  text: text(''),
  color: color(BLUE),
  textColor: color(WHITE),
  style: text('label.style_label_down'),
  size: text('size.normal'),
  tooltip: text(''),
  textFontFamily: text('font_family_default'),
  textHalign: text('text_align_center'),
  textValign: text('text_align_center'),
  ...SHARED_FIELDS,
}

// The constructors' parameters, in the order of the fields above.
const LINE_PARAMS = 'x1|first_point y1|second_point x2 y2 color style width _ extend * xloc force_overlay'
const BOX_PARAMS =
  'left|top_left top|bottom_right right bottom border_color bgcolor border_width extend * text text_color text_size ' +
  'text_halign text_valign text_wrap text_font_family xloc force_overlay'
/** A chart point stands for both x and y, which moves the other positions. So positions and names arrive apart. */
const LABEL_POSITIONS = 8
/**
 * This yields eight nameless positions, then the names. The handler therefore finds `point` at
 * index 8, `yloc` at 9, and the named fields from 10 on, in the order of `LABEL_FIELDS`.
 */
const LABEL_PARAMS =
  `${'_ '.repeat(LABEL_POSITIONS)}* point yloc x y text color textcolor style size tooltip text_font_family ` +
  'text_halign text_valign xloc force_overlay'

export function registerDrawingFunctions(): PineBuiltinTable {
  return {
    'line.new': builtin(paramsOf(LINE_PARAMS), ({ run }) => (...args) => {
      // The eighth position has no field. It is taken out so that `extend` and what follows line
      // up with `LINE_FIELDS` again.
      const unreadPosition = 7
      const line: PineLine = {
        tag: '__line__',
        ...readFields(LINE_FIELDS, withPoints(LINE_FIELDS, args.toSpliced(unreadPosition, 1))),
      }
      run.drawings.registerLine(line)
      return line
    }),
    ...accessors('line', LINE_FIELDS, {
      get: { x1: 'x1', y1: 'y1', x2: 'x2', y2: 'y2' },
      set: {
        xy1: ['x1', 'y1'],
        xy2: ['x2', 'y2'],
        color: ['color'],
        style: ['style'],
        extend: ['extend'],
        width: ['width'],
        xloc: ['xloc'],
      },
    }),

    'box.new': builtin(paramsOf(BOX_PARAMS), ({ run }) => (...args) => {
      // Every position of a box has a field, so nothing is removed before the points are spread.
      const box: PineBox = { tag: '__box__', ...readFields(BOX_FIELDS, withPoints(BOX_FIELDS, args)) }
      run.drawings.registerBox(box)
      return box
    }),
    // A copy is not registered, so it is not drawn.
    'box.copy': ofDrawing('box', [], (box) => ({ ...box })),
    ...accessors('box', BOX_FIELDS, {
      get: { top: 'top', bottom: 'bottom', left: 'left', right: 'right' },
      set: {
        top: ['top'],
        bottom: ['bottom'],
        left: ['left'],
        right: ['right'],
        border_color: ['borderColor'],
        bgcolor: ['bgColor'],
        border_width: ['borderWidth'],
        extend: ['extend'],
        text: ['text'],
        text_color: ['textColor'],
        text_wrap: ['textWrap'],
        text_font_family: ['textFontFamily'],
      },
    }),

    'label.new': builtin(
      paramsOf(LABEL_PARAMS),
      ({ run }) =>
        (...args) =>
          newLabel(run, args),
    ),
    ...accessors('label', LABEL_FIELDS, {
      get: { x: 'x', y: 'y', text: 'text' },
      set: {
        xy: ['x', 'y'],
        x: ['x'],
        y: ['y'],
        text: ['text'],
        tooltip: ['tooltip'],
        color: ['color'],
        textcolor: ['textColor'],
        style: ['style'],
        size: ['size'],
        text_font_family: ['textFontFamily'],
        textalign: ['textHalign'],
      },
    }),

    ...registerLinefills(),
    ...registerPolylines(),
  }
}

/**
 * Wraps a function whose first argument is a drawing. The check runs on each call, so a drawing
 * that was deleted earlier is passed over without calling `operate`, and the call returns
 * `undefined`.
 */
export function ofDrawing<Kind extends DrawingKind>(
  kind: Kind,
  params: readonly string[],
  operate: (drawing: DrawingsByKind[Kind], args: PineArgument[]) => PineValue | void,
): PineBuiltin {
  return pure(['id|table_id', ...params], (value, ...args) => {
    const drawing = liveDrawing(kind, value)
    return drawing && operate(drawing, args)
  })
}

/** The functions `get_…` and `set_…` of a kind, by the fields that they read and write, and its `delete` and `all`. */
function accessors<
  Kind extends 'line' | 'box' | 'label',
  Field extends keyof FieldReaders<DrawingsByKind[Kind]> & string,
>(
  kind: Kind,
  readers: FieldReaders<DrawingsByKind[Kind]>,
  { get, set }: { get: Record<string, Field>; set: Record<string, Field[]> },
): PineBuiltinTable {
  // The getters and setters are added to the same table as `delete` and `all`.
  const table = lifeFunctions(kind)
  for (const [name, field] of Object.entries(get)) {
    table[`${kind}.get_${name}`] = ofDrawing(kind, [], (drawing) => drawing[field] as PineValue)
  }
  for (const [name, fields] of Object.entries(set)) {
    // A setter of two fields takes `x` and `y`. One of a single field accepts its own name or the
    // short ending, so "border_color" can also be given as "color" and "border_width" as "width".
    // A name without such an ending just appears twice.
    const params = fields.length === 2 ? ['x', 'y'] : [`${name}|${name.replace(/.*(color|width)$/, '$1')}`]
    table[`${kind}.set_${name}`] = ofDrawing(kind, params, (drawing, args) => {
      // The constructor's readers are used again, so an argument left out resets the field to its
      // default, such as 0 for a coordinate.
      for (const [index, field] of fields.entries()) drawing[field] = readers[field](args[index])
    })
  }
  return table
}

/**
 * Kept apart from `accessors` because line fills need `delete` and `all` but have no plain fields
 * to get and set.
 */
function lifeFunctions(kind: DrawingKind): PineBuiltinTable {
  return {
    [`${kind}.delete`]: ofDrawing(kind, [], (drawing) => deleteDrawing(drawing)),
    [`${kind}.all`]: builtin(
      [],
      ({ run }) =>
        () =>
          new Allowance(run.budgets, `${kind}.all`).array(run.drawings.getLiveDrawingObjects(kind)),
    ),
  }
}

/**
 * The argument index advances with each field, also when the argument is missing. The reader then
 * gets `undefined` and supplies the default, so every field ends up with a value.
 */
function readFields<Drawing>(readers: FieldReaders<Drawing>, args: PineArgument[]): Omit<Drawing, 'tag'> {
  const fields: Record<string, unknown> = {}
  let index = 0
  for (const field in readers) fields[field] = readers[field as keyof typeof readers](args[index++])
  return fields as Omit<Drawing, 'tag'>
}

/** Two chart points in front stand for the first four arguments. */
function withPoints(readers: typeof LINE_FIELDS | typeof BOX_FIELDS, args: PineArgument[]): PineArgument[] {
  // Both must be points, as otherwise the arguments pass through unchanged.
  const [first, second] = args
  if (!isChartPoint(first) || !isChartPoint(second)) return args
  // This has to be known before the points are spread, because it decides between their time and
  // their index. The field's place in the table is also its place among the arguments.
  const xloc = args[Object.keys(readers).indexOf('xloc')]
  // Two points become four numbers in place of the first four arguments, so the length is
  // unchanged and the colour is still at index 4. Whatever stood at index 2 and 3 is dropped.
  return [xOf(first, xloc), first.price, xOf(second, xloc), second.price, ...args.slice(4)]
}

/** The point's place on the time axis, in the unit that the drawing's `xloc` asks for. */
function xOf({ index, time }: ChartPoint, xloc: PineArgument): number {
  return isByTime(xloc) ? time : index
}

function isByTime(xloc: PineArgument): boolean {
  // Searching for the ending accepts both "xloc.bar_time" and "xloc_bar_time". Anything that isn't
  // text counts as a bar index.
  return typeof xloc === 'string' && xloc.includes('bar_time')
}

/**
 * Merges the arguments given by position with those given by name, builds the label, and then
 * moves it to a bar's high or low if `yloc` asks for that.
 */
function newLabel(run: PineRun, args: PineArgument[]): PineLabel {
  // A point given by name comes first, and otherwise the first position may hold one.
  const [point = args[0], yloc, ...named] = args.slice(LABEL_POSITIONS)
  const positional = args.slice(0, LABEL_POSITIONS)
  // One point becomes two values, x and price, which shifts the rest by one: a point followed by
  // "Hi" becomes x, price, "Hi", and so the text arrives at its own field.
  if (isChartPoint(point))
    positional.splice(0, 1, xOf(point, named[Object.keys(LABEL_FIELDS).indexOf('xloc')]), point.price)
  // A named value wins over one given by position. From index 8 on only names count, which also
  // ignores a ninth positional value that spreading a point may have produced.
  const values = Array.from({ length: Math.max(named.length, LABEL_POSITIONS) }, (_, index) => {
    return named[index] === undefined && index < LABEL_POSITIONS ? positional[index] : named[index]
  })
  const label: PineLabel = { tag: '__label__', ...readFields(LABEL_FIELDS, values) }
  // The label must exist by now, because its x and `xloc` decide which bar is looked up. The price
  // replaces a given y, but a chart point brings its own price and keeps it.
  if (!isChartPoint(point) && typeof yloc === 'string') {
    if (yloc.endsWith('abovebar')) label.y = coordinate(priceAt(label, 'high', run))
    if (yloc.endsWith('belowbar')) label.y = coordinate(priceAt(label, 'low', run))
  }
  run.drawings.registerLabel(label)
  return label
}

/** The price of the bar on which the label stands. Of the bars to come, nothing is known yet. */
function priceAt(
  { x, xloc }: PineLabel,
  price: 'high' | 'low',
  { bar, barIndex, candles, positions }: PineRun,
): number {
  // With x of na the current bar is taken. A time is first turned into the index of the nearest
  // bar.
  const index = x !== null && isByTime(xloc) ? positions.nearestIndex(x) : (x ?? barIndex)
  // On bar 10, an x of 7 reads the stored price of bar 7, while 10 or 12 reads the current bar. A
  // fractional index is rounded, and one without a stored price, such as -3, gives `NaN`.
  return index < barIndex ? (candles[price][Math.round(index)] ?? NaN) : bar[price]
}

function registerLinefills(): PineBuiltinTable {
  // Anything but text becomes `null`. Such a fill stays registered but is left out of the result
  // until `linefill.set_color` gives it a colour.
  const fillColor = (value: PineArgument) => (typeof value === 'string' ? value : null)
  return {
    ...lifeFunctions('linefill'),
    'linefill.new': builtin(['line1', 'line2', 'color'], ({ run }) => (first, second, given) => {
      // The fill holds the line records themselves, not copies, so it follows later moves of the
      // lines and notices when one is deleted.
      const [line1, line2] = [liveDrawing('line', first), liveDrawing('line', second)]
      if (!line1 || !line2) return null
      const linefill: PineLinefill = { tag: '__linefill__', line1, line2, color: fillColor(given) }
      run.drawings.registerLinefill(linefill)
      return linefill
    }),
    'linefill.set_color': ofDrawing('linefill', ['color'], (linefill, [given]) => {
      linefill.color = fillColor(given)
    }),
    'linefill.get_line1': ofDrawing('linefill', [], (linefill) => (isLiveLinefill(linefill) ? linefill.line1 : null)),
    'linefill.get_line2': ofDrawing('linefill', [], (linefill) => (isLiveLinefill(linefill) ? linefill.line2 : null)),
  }
}

function registerPolylines(): PineBuiltinTable {
  return {
    'polyline.new': builtin(
      paramsOf('points * closed line_color line_width'),
      ({ run }) =>
        (given, closed, lineColor, lineWidth) => {
          // Something that isn't an array counts as empty, and elements that aren't chart points
          // are skipped. Copying index and price keeps the polyline as it was when the script
          // later changes its points.
          const points = (elementsOf(given) ?? []).filter(isChartPoint).map(({ index, price }) => ({ index, price }))
          // A point without a finite price is left out and its neighbours are joined directly, so
          // no gap appears.
          const drawable = points.filter(({ price }) => Number.isFinite(price))
          // A segment needs two points, so with fewer nothing is registered and the script gets
          // na.
          if (drawable.length < 2) return null
          const look = {
            lineColor: color(BLUE)(lineColor),
            lineWidth: Math.max(1, pineWhole(lineWidth)),
            closed: pineBool(closed),
          }
          // The script receives what the registry returns, the id by which the other polyline
          // functions look it up.
          return run.drawings.registerPolyline({ points: drawable, ...look })
        },
    ),
    'polyline.delete': builtin(
      ['id'],
      ({ run }) =>
        (id) =>
          void run.drawings.polylines.delete(pineWhole(id)),
    ),
    'polyline.get_points': builtin(['id'], ({ run }) => (id) => {
      // An unknown or deleted id has no points, and the function then returns `undefined`.
      const points = run.drawings.polylines.get(pineWhole(id))?.points
      const allowance = new Allowance(run.budgets, 'polyline.get_points')
      // Each point is a new object, so changing it doesn't move the polyline. Its time is 0
      // because only index and price were kept.
      return points && allowance.list(points.length, (index) => ({ __type: 'chart.point', time: 0, ...points[index]! }))
    }),
    'polyline.all': builtin(
      [],
      ({ run }) =>
        () =>
          new Allowance(run.budgets, 'polyline.all').array([...run.drawings.polylines.keys()]),
    ),
  }
}
