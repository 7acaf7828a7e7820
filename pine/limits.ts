// What one run of a script may use. A "cell" is one value: one bar of a series, or one element of a collection.

/** The limit is in characters. */
export const MAX_PINE_SCRIPT_LENGTH = 200_000
/** Brackets, blocks and `else if` branches within one another. The parser's stack holds several times as many. */
export const MAX_NESTING_DEPTH = 500
/** Levels of a syntax tree. Each term of a sum adds one. */
export const MAX_TREE_HEIGHT = 1000

export const MAX_INPUT_BARS = 100_000
/** Bars of other symbols and lower timeframes together. */
export const MAX_AUXILIARY_BARS = 500_000
export const MAX_FINANCIAL_DATA_POINTS = 100_000

/** A slow script ends by itself before the pool kills its worker after 15 s. */
export const RUN_TIME_BUDGET_MS = 10_000
/** The limit applies to one execution of one loop. */
export const MAX_LOOP_ITERATIONS = 1_000_000
export const MAX_CALL_DEPTH = 200

/** The history of variables, the memory of built-in functions, and the memory of each place that calls a function. */
export const MAX_SERIES_CELLS = 30_000_000
/** Everything that a run ever put into collections; nothing is given back. */
export const MAX_COLLECTION_CELLS = 50_000_000
/** Elements of one array, map or matrix. */
export const COLLECTION_ELEMENT_LIMIT = 100_000

/** The most characters that one string may have. */
export const MAX_STRING_CHARS = 100_000
export const MAX_TOTAL_STRING_CHARS = 100_000_000
/** Levels of collections within collections that are turned into text. */
export const TEXT_NESTING_LIMIT = 64

export const MAX_OUTPUT_CELLS = 10_000_000
/** Drawings, orders, alerts and log lines. */
export const MAX_OUTPUT_EVENTS = 500_000
/** Cells of one table, and also its merged areas. */
export const MAX_TABLE_CELLS = 10_000
export const MAX_PLOTS = 100
export const MAX_PLOT_CANDLES = 20
export const MAX_RECORDED_ERRORS = 10

/** Characters of all texts in a result. Each bar's colour counts, and a result over the limit is lost whole. */
export const RESULT_STRING_LIMIT = 150_000_000
export const RESULT_NESTING_LIMIT = 64

export type DrawingLimits = Record<'lines' | 'labels' | 'boxes' | 'polylines', number>

/** How many drawings of a kind stay alive. A script raises them in its declaration, up to the maximum. */
export const DEFAULT_DRAWING_LIMITS: Readonly<DrawingLimits> = { lines: 50, labels: 50, boxes: 50, polylines: 50 }
export const MAX_DRAWING_LIMITS: Readonly<DrawingLimits> = { lines: 500, labels: 500, boxes: 500, polylines: 100 }
export const DRAWING_LIMIT_ARGUMENTS: ReadonlyMap<string, keyof DrawingLimits> = new Map([
  ['max_lines_count', 'lines'],
  ['max_labels_count', 'labels'],
  ['max_boxes_count', 'boxes'],
  ['max_polylines_count', 'polylines'],
])
