// What the components of an answer block show. Each check takes a whole record or refuses it.
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  choiceOf,
  isFilledText,
  isFlag,
  isNullableFiniteNumber,
  isSafeInteger,
  isText,
  itemsOf,
  nullable,
  optionalOf,
  recordOf,
  textOf,
  wholeOf,
  type Guard,
  type Guarded,
} from '#packages/core/records/guards.ts'

/**
 * These are nodes of a JSON Schema, and the guards take their limits straight from them: `items`
 * leads to the entries of a list, `properties` to the fields of a record. A limit changed in the
 * schema therefore holds here without an edit.
 */
const {
  AnswerFormat: FORMAT,
  AnswerBoundNumber: BOUND,
  AnswerQuoteData: QUOTE,
  AnswerMetricGridData: GRID,
  AnswerTableData: TABLE,
  AnswerComparisonData: COMPARISON,
  AnswerChartData: CHART,
  AnswerHeatmapData: HEATMAP,
  AnswerBreadthData: BREADTH,
  AnswerTimelineData: TIMELINE,
  AnswerKlineData: KLINE,
} = AGENT_SCHEMA_LIMITS

/**
 * The type is derived from the guard, here and below, so a field added to the guard is in the type
 * too. `typeof` in a type may name a constant that is declared further down.
 */
export type AnswerFormat = Guarded<typeof isValidAnswerFormat>
export const isValidAnswerFormat = recordOf({
  style: choiceOf(FORMAT.style),
  /** "wan" is ten thousand, "yi" a hundred million. */
  scale: optionalOf(choiceOf(FORMAT.scale)),
  digits: optionalOf(wholeOf(FORMAT.digits)),
  signed: optionalOf(isFlag),
  tone: optionalOf(choiceOf(FORMAT.tone)),
})

/** A number with the field of the evidence that it was read from. */
export type AnswerBoundNumber = Guarded<typeof isBoundNumber>
/**
 * The value may be null, but its origin must still be given. The constant has to stand above the
 * records that use it, because they are built as the module loads.
 */
const isBoundNumber = recordOf({
  value: isNullableFiniteNumber,
  evidenceId: textOf(BOUND.evidenceId),
  field: textOf(BOUND.field),
})

export type AnswerQuoteData = Guarded<typeof isValidAnswerQuote>
/**
 * All nine figures must be there. One that isn't known is a bound number with the value null, not
 * a missing field.
 */
export const isValidAnswerQuote = recordOf({
  instrumentId: isText,
  name: textOf(QUOTE.name),
  at: isText,
  session: choiceOf(QUOTE.session),
  delayed: isFlag,
  last: isBoundNumber,
  change: isBoundNumber,
  changePct: isBoundNumber,
  open: isBoundNumber,
  high: isBoundNumber,
  low: isBoundNumber,
  prevClose: isBoundNumber,
  volume: isBoundNumber,
  amount: isBoundNumber,
})

export type AnswerMetricGridData = Guarded<typeof isValidAnswerMetricGrid>
/**
 * No list here depends on the length of another, so the record guard is the whole check. The
 * table, the comparison, the chart and the bars need a second step.
 */
export const isValidAnswerMetricGrid = recordOf({
  metrics: itemsOf(
    recordOf({
      label: textOf(GRID.metrics.items.properties.label),
      value: isBoundNumber,
      format: isValidAnswerFormat,
    }),
    GRID.metrics,
  ),
})

export type AnswerTableData = Guarded<typeof hasTableFields>
/**
 * Checks each field by itself. The inner list of `rows` has no limit of its own:
 * `isValidAnswerTable` ties its length to the number of columns, and that number is limited by the
 * schema.
 */
const hasTableFields = recordOf({
  columns: itemsOf(
    recordOf({
      key: both(isFilledText, textOf(TABLE.columns.items.properties.key)),
      label: textOf(TABLE.columns.items.properties.label),
      kind: choiceOf(TABLE.columns.items.properties.kind),
      format: optionalOf(isValidAnswerFormat),
      unit: optionalOf(isText),
      /** What the column was read from, for a table with several sources. */
      evidenceId: optionalOf(textOf(BOUND.evidenceId)),
    }),
    TABLE.columns,
  ),
  rows: itemsOf(itemsOf(either(isNullableFiniteNumber, isText)), TABLE.rows),
  /** The instrument that a row is about. */
  instruments: itemsOf(nullable(isText), TABLE.instruments),
  /** How many there were before the table was cut. */
  rowsTotal: wholeOf(TABLE.rowsTotal),
  defaultSort: optionalOf(recordOf({ column: isText, desc: isFlag })),
})

/**
 * Adds the rules that join several fields. The type guard can't express them, so a value typed as
 * `AnswerTableData` keeps them only if it came through here.
 */
export function isValidAnswerTable(value: unknown): value is AnswerTableData {
  // Has to come first: the lines below read the lists without any test of their own.
  if (!hasTableFields(value)) return false
  const { columns, rows, instruments, defaultSort } = value
  // Two columns with the key "close" leave one entry in the set, and 1 against 2 refuses the
  // table. Unique keys are needed because `defaultSort` names its column by key.
  const keys = new Set(columns.map((column) => column.key))
  // With three columns and two rows there must be two instruments and three cells in each row. A
  // row about no instrument holds null in its place. An empty table passes these tests if
  // `instruments` is empty too.
  return (
    keys.size === columns.length &&
    instruments.length === rows.length &&
    rows.every((row) => row.length === columns.length) &&
    (!defaultSort || keys.has(defaultSort.column))
  )
}

export type AnswerComparisonData = Guarded<typeof hasComparisonFields>
/**
 * `values` gets no limit here, since the number of entities sets its length in
 * `isValidAnswerComparison`.
 */
const hasComparisonFields = recordOf({
  entities: itemsOf(
    recordOf({ instrumentId: isText, name: textOf(COMPARISON.entities.items.properties.name) }),
    COMPARISON.entities,
  ),
  metrics: itemsOf(
    recordOf({
      label: textOf(COMPARISON.metrics.items.properties.label),
      format: isValidAnswerFormat,
      /** One for each entity. */
      values: itemsOf(isBoundNumber),
    }),
    COMPARISON.metrics,
  ),
})

export function isValidAnswerComparison(value: unknown): value is AnswerComparisonData {
  // A value belongs to the entity at the same position, so with two entities a metric of one or
  // three values is refused. A figure that is lacking has to be a bound number with null.
  return hasComparisonFields(value) && value.metrics.every((metric) => metric.values.length === value.entities.length)
}

export type AnswerChartData = Guarded<typeof hasChartFields>
/**
 * The values of `x` may be numbers or texts. Those of a series may be null, which leaves a gap and
 * keeps the later values at their places.
 */
const hasChartFields = recordOf({
  x: recordOf({
    kind: choiceOf(CHART.x.properties.kind),
    values: itemsOf(either(isFiniteNumber, isText), CHART.x.properties.values),
    /** Of bars: the page names them as the chart does. Older answers lack both. */
    instrumentId: optionalOf(isText),
    period: optionalOf(isText),
  }),
  series: itemsOf(
    recordOf({
      name: textOf(CHART.series.items.properties.name),
      role: choiceOf(CHART.series.items.properties.role),
      format: isValidAnswerFormat,
      /** One for each value of `x`. */
      values: itemsOf(isNullableFiniteNumber),
    }),
    CHART.series,
  ),
  refLines: optionalOf(
    itemsOf(recordOf({ label: textOf(CHART.refLines.items.properties.label), value: isBoundNumber }), CHART.refLines),
  ),
})

export function isValidAnswerChart(value: unknown): value is AnswerChartData {
  // The position links a value to its `x`: for ["a", "b"], [1, null] passes and [1] doesn't.
  return hasChartFields(value) && value.series.every((series) => series.values.length === value.x.values.length)
}

export type AnswerHeatmapData = Guarded<typeof isValidAnswerHeatmap>
/**
 * `instrumentId` must be given, as null if the cell is about no instrument. `secondary` may be
 * null or left out.
 */
export const isValidAnswerHeatmap = recordOf({
  valueFormat: isValidAnswerFormat,
  secondaryFormat: optionalOf(isValidAnswerFormat),
  cells: itemsOf(
    recordOf({
      label: textOf(HEATMAP.cells.items.properties.label),
      instrumentId: nullable(isText),
      value: isNullableFiniteNumber,
      secondary: optionalOf(isNullableFiniteNumber),
    }),
    HEATMAP.cells,
  ),
})

export type AnswerBreadthData = Guarded<typeof isValidAnswerBreadth>
/**
 * The counts are bound numbers like the amount, so each names its evidence and may be null.
 */
export const isValidAnswerBreadth = recordOf({
  scope: choiceOf(BREADTH.scope),
  asOf: textOf(BREADTH.asOf),
  up: isBoundNumber,
  down: isBoundNumber,
  flat: isBoundNumber,
  limitUp: isBoundNumber,
  limitDown: isBoundNumber,
  amount: isBoundNumber,
})

export type AnswerTimelineData = Guarded<typeof isValidAnswerTimeline>
/**
 * `date` is a text and must be there, `time` is a whole number and may be missing. The guard
 * doesn't compare the two.
 */
export const isValidAnswerTimeline = recordOf({
  events: itemsOf(
    recordOf({
      date: textOf(TIMELINE.events.items.properties.date),
      kind: choiceOf(TIMELINE.events.items.properties.kind),
      title: textOf(TIMELINE.events.items.properties.title),
      source: textOf(TIMELINE.events.items.properties.source),
      url: optionalOf(textOf(TIMELINE.events.items.properties.url)),
      time: optionalOf(isSafeInteger),
      instrumentId: optionalOf(isText),
    }),
    TIMELINE.events,
  ),
})

const BAR_SERIES = KLINE.series.items.properties
/**
 * These stay whole list nodes because each is used twice below: as the limit of its list and,
 * through `items.properties`, for the fields of an entry.
 */
const { lines: LINES, zones: ZONES, marks: MARKS, labels: LABELS, paths: PATHS } = KLINE.overlay.properties

export type AnswerKlineData = Guarded<typeof hasKlineFields>
/**
 * All five lists of the overlay have to be there, even when there is nothing to draw. A point of a
 * path may have null as its time, while marks and labels need a real one.
 */
const hasKlineFields = recordOf({
  instrumentId: isText,
  name: textOf(KLINE.name),
  period: choiceOf(KLINE.period),
  adjust: choiceOf(KLINE.adjust),
  evidenceId: textOf(KLINE.evidenceId),
  bars: itemsOf(
    recordOf({
      time: isSafeInteger,
      open: isFiniteNumber,
      high: isFiniteNumber,
      low: isFiniteNumber,
      close: isFiniteNumber,
      volume: isNullableFiniteNumber,
    }),
    KLINE.bars,
  ),
  series: itemsOf(
    recordOf({
      name: textOf(BAR_SERIES.name),
      evidenceId: textOf(BAR_SERIES.evidenceId),
      sourceColumn: textOf(BAR_SERIES.sourceColumn),
      tone: choiceOf(BAR_SERIES.tone),
      /** One for each bar. */
      values: itemsOf(isNullableFiniteNumber),
    }),
    KLINE.series,
  ),
  overlay: recordOf({
    lines: itemsOf(
      recordOf({
        price: isBoundNumber,
        label: textOf(LINES.items.properties.label),
        tone: choiceOf(LINES.items.properties.tone),
        dash: optionalOf(choiceOf(LINES.items.properties.dash)),
        rank: optionalOf(wholeOf(LINES.items.properties.rank)),
      }),
      LINES,
    ),
    zones: itemsOf(
      recordOf({
        low: isBoundNumber,
        high: isBoundNumber,
        tone: choiceOf(ZONES.items.properties.tone),
        from: optionalOf(isSafeInteger),
      }),
      ZONES,
    ),
    marks: itemsOf(
      recordOf({
        time: isSafeInteger,
        side: choiceOf(MARKS.items.properties.side),
        tone: choiceOf(MARKS.items.properties.tone),
        label: optionalOf(textOf(MARKS.items.properties.label)),
        price: optionalOf(isBoundNumber),
      }),
      MARKS,
    ),
    labels: itemsOf(
      recordOf({
        time: isSafeInteger,
        price: isBoundNumber,
        text: textOf(LABELS.items.properties.text),
        tone: choiceOf(LABELS.items.properties.tone),
      }),
      LABELS,
    ),
    paths: itemsOf(
      recordOf({
        tone: choiceOf(PATHS.items.properties.tone),
        points: itemsOf(
          recordOf({ time: nullable(isSafeInteger), price: isBoundNumber }),
          PATHS.items.properties.points,
        ),
        dash: optionalOf(isFlag),
        arrow: optionalOf(isFlag),
      }),
      PATHS,
    ),
  }),
})

/**
 * Only the series depend on the position of the bars, so only their lengths are compared. Marks,
 * labels and the points of paths carry their own times.
 */
export function isValidAnswerKline(value: unknown): value is AnswerKlineData {
  return hasKlineFields(value) && value.series.every((series) => series.values.length === value.bars.length)
}

/**
 * `either` and `both` are called above while the module loads. That works because function
 * declarations are hoisted; as constants at this place they would throw before any guard existed.
 */
function either<First, Second>(isFirst: Guard<First>, isSecond: Guard<Second>): Guard<First | Second> {
  return (value): value is First | Second => isFirst(value) || isSecond(value)
}

/**
 * Joins a rule of the code with a limit of the schema: the key of a column must be filled,
 * whatever the schema says of its length.
 */
function both<Value>(isFirst: Guard<Value>, isSecond: Guard<Value>): Guard<Value> {
  return (value): value is Value => isFirst(value) && isSecond(value)
}
