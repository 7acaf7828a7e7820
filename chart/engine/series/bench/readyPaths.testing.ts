/*
 * Works out the pixel numbers of each chart type's picture, for painting without any further
 * calculation. `readyPathsOf` projects the visible candles to marks and passes them to the type's
 * entry in `PICTURES`. Types made of elements ignore those marks and take their shapes from a
 * renderer or builder. In marks y grows downwards, so a high is the smaller number and a rising
 * bar's close lies at or above its open on screen. The result is a copy, which later pans and
 * ticks of the series leave unchanged.
 */
import { buildKagiSegments } from '#chart/engine/series/builders/buildKagiSegments.ts'
import type { DerivedDisplayBar, SlottedElement } from '#chart/engine/series/derived/DerivedDisplayCache.ts'
import type { ChartType } from '#packages/core/chart/ChartSettings.ts'
import type { ReadyPath } from './bareShapes.testing.ts'
import type { BenchSeries } from './openBenchSeries.testing.ts'

/** A bar or an element in pixels. */
type Mark = Record<'x' | 'width' | 'open' | 'high' | 'low' | 'close', number>
type Picture = (bars: Mark[], series: BenchSeries) => ReadyPath[]

/**
 * Wicks come first so that the bodies cover them. Each call gives a rising and a falling path,
 * which keeps both pairs in step with the alternating colours of `paintReadyPaths`.
 */
const candles = (marks: Mark[]) => [...byColor('segments', marks, wick), ...byColor('rects', marks, body)]
const line = (marks: Mark[]) => [path('line', marks, closePoint)]

/** The shapes of each type, worked out apart from its rule, so that the rule's waste is not the baseline's too. */
const PICTURES: Record<ChartType, Picture> = {
  candle: candles,
  volume_candle: candles,
  heikinashi: candles,
  // A hollow bar's wick is split in two, from the high to the close and from the open to the low,
  // so that no line crosses the empty body.
  hollow: (bars) => [
    ...byColor('segments', bars, (m) => (isHollow(m) ? [m.x, m.high, m.x, m.close, m.x, m.open, m.x, m.low] : wick(m))),
    ...byColor('rects', bars, (m) => (isHollow(m) ? frame(m) : body(m))),
  ],
  ohlc: (bars) => byColor('segments', bars, (m) => (m.width < 3 ? wick(m) : [...wick(m), ...ticks(m)])),
  high_low: (bars) =>
    byColor('rects', bars, (m) => body({ ...m, width: Math.ceil(0.4 * m.width), open: m.low, close: m.high })),
  // Moving the open to y 800, the bottom of the bench canvas, makes each body reach down from its
  // close. `byColor` still compares the original open, so the colour is unaffected.
  column: (bars) => byColor('rects', bars, (m) => body({ ...m, open: 800 })),
  line,
  markers: (bars) => (bars[0]!.width < 6 ? line(bars) : [...line(bars), path('dots', bars, closePoint)]),
  // Each bar gives two points at its own x, the previous close and then its own, which makes the
  // corner of the step. The first bar has no predecessor and uses its own close twice.
  step: (bars) => [path('line', bars, (m, i) => [m.x, (bars[i - 1] ?? m).close, m.x, m.close])],
  area: (bars) => [path('area', bars, closePoint), ...line(bars)],
  // The outline runs right along the highs and back along the lows. With three bars, items 0 to 2
  // give highs, and items 3 to 5 give the lows of bars 2, 1 and 0.
  hlc_area: (bars) => [
    path('area', [...bars, ...bars.toReversed()], (m, i) => [m.x, i < bars.length ? m.high : m.low]),
    ...line(bars),
  ],
  baseline: (bars) => [path('area', bars, closePoint), path('area', bars, closePoint), ...line(bars)],
  renko: (_, series) => byColor('rects', slotMarks(series, series.renderer.prepareRenkoDisplay()), body),
  range: (_, series) => candles(slotMarks(series, series.renderer.prepareRangeDisplay())),
  line_break: (_, series) => byColor('rects', slotMarks(series, series.renderer.prepareLineBreakDisplay()), body),
  kagi: (_, { viewport }) => {
    // Only the left side needs a filter, because the series is opened at its newest bar.
    const shown = buildKagiSegments(viewport.getAllCandles()).filter((s) => s.endIndex >= viewport.getStartIndex())
    // Two colours, each thick and thin.
    return [1, -1].flatMap((direction) =>
      [true, false].map((breakthrough) =>
        path(
          'line',
          shown.filter((s) => s.direction === direction && s.breakthrough === breakthrough),
          ({ startIndex, endIndex, fromPrice, toPrice }) => {
            const [x, y] = [viewport.indexToX(endIndex), viewport.priceToY(fromPrice)]
            // Three points for each segment: level from its start bar to its end bar, then
            // straight up or down to its final price.
            return [viewport.indexToX(startIndex), y, x, y, x, viewport.priceToY(toPrice)]
          },
        ),
      ),
    )
  },
  point_figure: (_, { viewport, pointFigure }) => {
    const boxes = pointFigure.preparePnFDisplay().flatMap(({ bar: { type, startRow, endRow }, x }) =>
      Array.from({ length: Math.abs(endRow - startRow) + 1 }, (_unused, n) => {
        // The 0.5 puts y at the middle of the box. A column between rows 2 and 5 gives four boxes,
        // centred at 2.5 to 5.5 box sizes, whichever of the two rows it started from.
        return { type, x, y: viewport.priceToY((Math.min(startRow, endRow) + n + 0.5) * pointFigure.getBoxSize()) }
      }),
    )
    return [
      path('segments', boxes, ({ type, x, y }) =>
        type === 'X' ? [x - 1, y - 1, x + 1, y + 1, x + 1, y - 1, x - 1, y + 1] : [],
      ),
      path('ellipses', boxes, ({ type, x, y }) => (type === 'O' ? [x, y, 1, 2] : [])),
    ]
  },
}

export function readyPathsOf(type: ChartType, series: BenchSeries): ReadyPath[] {
  const { viewport } = series
  const { start } = viewport.getVisibleRange()
  const width = viewport.getCandleWidth()
  const bars = viewport.getVisibleCandles().map((bar, k) => toMark(series, bar, viewport.indexToX(start + k), width))
  return PICTURES[type](bars, series)
}

function slotMarks(series: BenchSeries, slots: readonly DerivedDisplayBar<SlottedElement>[]): Mark[] {
  return slots.map(({ bar, x, width }) => toMark(series, bar, x, width))
}

/**
 * Prices are rounded to whole pixels, but x is put on a half, so that a vertical line one pixel
 * wide fills a single pixel column: 12.7 becomes 12.5.
 */
function toMark({ viewport }: BenchSeries, bar: Omit<Mark, 'x' | 'width'>, x: number, width: number): Mark {
  const y = (price: number) => Math.round(viewport.priceToY(price))
  return { x: Math.floor(x) + 0.5, width, open: y(bar.open), high: y(bar.high), low: y(bar.low), close: y(bar.close) }
}

function path<Item>(kind: ReadyPath['kind'], items: Item[], numbersOf: (item: Item, i: number) => number[]): ReadyPath {
  return { kind, numbers: Float64Array.from(items.flatMap(numbersOf)) }
}

/**
 * Returns the rising path and then the falling one, even if one is empty, since the painter
 * colours by position. A bar that closes at its open counts as rising.
 */
function byColor(kind: ReadyPath['kind'], marks: Mark[], numbersOf: (mark: Mark) => number[]): ReadyPath[] {
  return [true, false].map((rises) => path(kind, marks, (m) => (m.close <= m.open === rises ? numbersOf(m) : [])))
}

function closePoint({ x, close }: Mark): number[] {
  return [x, close]
}

function wick({ x, high, low }: Mark): number[] {
  return [x, high, x, low]
}

function ticks({ x, width, open, close }: Mark): number[] {
  return [x - width / 2, open, x, open, x, close, x + width / 2, close]
}

/**
 * The height is at least one pixel, or a bar that closes at its open would vanish.
 */
function body({ x, width, open, close }: Mark): number[] {
  return [x - width / 2, Math.min(open, close), width, Math.max(1, Math.abs(close - open))]
}

/**
 * The frame takes one pixel on each side, so there must be more than two both ways for a gap to
 * remain. `open - close` is positive only for a rising bar.
 */
function isHollow({ width, open, close }: Mark): boolean {
  return width > 2 && open - close > 2
}

/**
 * Returns four rectangles: top, bottom, left and right edge. The sides leave out the corners,
 * which the top and bottom already cover. With the close at 100 and the open at 110, the edges lie
 * at 100 and 109, and the sides start at 101 and are 8 high.
 */
function frame({ x, width, open, close }: Mark): number[] {
  const [left, side] = [x - width / 2, open - close - 2]
  return [
    left,
    close,
    width,
    1,
    left,
    open - 1,
    width,
    1,
    left,
    close + 1,
    1,
    side,
    left + width - 1,
    close + 1,
    1,
    side,
  ]
}
