// Where everything of a review lies on the chart, in CSS px of its main canvas.
import type { Translate } from '#app/i18n/i18n.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { returnTone, type ReturnTone } from '#features/training/archive/trainingFormat.ts'
import { barIndexOf } from '#features/training/plan/groupTradeMarks.ts'
import { plotAreaOf, type PlotArea } from '#features/training/plan/trainingViewportTicker.ts'
import { formatReviewPrice, type ReviewTradeMark } from '#features/training/review/reviewModel.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import type { ReviewLevel, ReviewTimeline } from '#packages/core/training/ReviewTimeline.ts'

const MARKER_HEIGHT = 20
const MARKER_GAP = 10
/**
 * The label's height of 20 plus a gap of 4 between stacked labels.
 */
const MARKER_STEP = 24
const LEVEL_HEIGHT = 14
/**
 * Caps the search for a free place. A box that still collides after that many moves is turned down
 * by the final check.
 */
const MAX_MOVES = 24
/** The legend and the switch of the scale stand in these corners. */
const CORNERS = { legend: { width: 440, height: 36 }, scale: { width: 44, height: 30 } }

export interface ReviewScene {
  area: PlotArea
  bands: { x: number; width: number; tone: ReturnTone }[]
  levels: PlacedLevel[]
  markers: PlacedMarker[]
  /** The way of each trade from its entry to its exit. */
  connectors: Point[][]
  /** Equal keys look the same. */
  key: string
}

export interface PlacedLevel {
  kind: ReviewLevel['kind']
  x1: number
  x2: number
  y: number
  pending: boolean
  /** Only the first level of each kind in a round has a label. */
  text: string
  labelX: number
  labelY: number
}

export interface PlacedMarker extends Point {
  tone: ReviewTradeMark['tone']
  /**
   * The letter in the label, B or S.
   */
  text: string
  label: Rect
}

export interface SceneInputs {
  timeline: ReviewTimeline
  marks: readonly ReviewTradeMark[]
  /** Nothing after this bar shows. */
  cursor: number
  /** Finds the chart's bar for a time of the question, where that is a longer one. */
  bucketOf: ((time: number) => number) | null
  /**
   * Has to measure in the font that the text is drawn with, or the boxes will not fit.
   */
  widthOf: (text: string) => number
  t: Translate
}

/** Returns null while there is no room for any bar. */
export function buildReviewOverlayScene(chart: HostedChart, inputs: SceneInputs): ReviewScene | null {
  const area = plotAreaOf(chart)
  if (!area) return null
  const { controller } = chart
  const viewport = controller.getViewport()
  const { time, high, low, length } = viewport.getAllCandles()
  const { timeline, cursor, bucketOf } = inputs
  // Goes from a bar of the question to its time, then to the chart's bar with that time. On a
  // longer timeframe the time is first mapped to its bucket, so several question bars can share
  // one chart bar. Undefined means that the chart has no such bar.
  const indexOf = (barIndex: number): number | undefined => {
    const moment = timeline.times[barIndex]!
    const index = barIndexOf(time, length, bucketOf?.(moment) ?? moment)
    return index < 0 ? undefined : index
  }
  const xOf = (barIndex: number): number | undefined => {
    const index = indexOf(barIndex)
    return index === undefined ? undefined : controller.slotOfBar(index).x
  }
  // At least half a pixel, so that bars squeezed to less than a pixel still have an extent.
  const halfBar = Math.max(1, viewport.getCandleWidth()) / 2

  const bands = timeline.rounds.flatMap(({ holding, accountReturnRate }) => {
    // Rounds that were never held, or not yet at the cursor, have no band.
    if (!holding || holding.fromIndex > cursor) return []
    const [from, to] = [xOf(holding.fromIndex), xOf(Math.min(holding.toIndex, cursor))]
    if (from === undefined || to === undefined) return []
    // Runs from the left edge of the first bar to the right edge of the last one. With centres at
    // 100 and 140 and half a bar of 4, it starts at 96 and is 48 wide.
    return { x: from - halfBar, width: Math.max(1, to - from + 2 * halfBar), tone: returnTone(accountReturnRate) }
  })

  const markers: PlacedMarker[] = []
  const ways = new Map<number, Point[]>()
  for (const mark of inputs.marks) {
    const index = mark.barIndex <= cursor ? indexOf(mark.barIndex) : undefined
    if (index === undefined) continue
    const point = { x: controller.slotOfBar(index).x, y: viewport.priceToY(mark.price) }
    // Collected before the check of the plot area, so a connector still runs towards a trade out
    // of view; the canvas clips it there.
    const way = ways.get(mark.roundNo)
    if (way) way.push(point)
    else ways.set(mark.roundNo, [point])
    const isInside = point.x >= area.left && point.x <= area.right && point.y >= area.top && point.y <= area.bottom
    if (!isInside) continue
    // The trade's own price counts too, so the label clears both the candle and the dot.
    const extremes = [point.y, viewport.priceToY(high[index]!), viewport.priceToY(low[index]!)]
    // Receives the markers placed so far, which makes the result depend on the order of the marks.
    markers.push(placeMarker(mark, point, extremes, markers, area, inputs.widthOf))
  }

  // Tells whether a box touches the price range of a bar. Where an end of the box lies on no bar,
  // the search starts or ends with the bars shown. Edges that merely meet do not count.
  const coversBar = ({ x, y, width, height }: Rect) => {
    const { start, end } = controller.shownBars()
    const to = controller.barAt(x + width) ?? end
    for (let index = controller.barAt(x) ?? start; index <= to; index++) {
      const barX = controller.slotOfBar(index).x
      const isBeside = barX + halfBar > x && barX - halfBar < x + width
      // On an inverted axis the high is the lower end.
      const ends = [viewport.priceToY(high[index]!), viewport.priceToY(low[index]!)]
      if (isBeside && Math.min(...ends) < y + height && Math.max(...ends) > y) return true
    }
    return false
  }
  // Comes after the markers, because level labels have to avoid theirs.
  const levels = placeReviewLevelLabels(
    levelsOf(inputs, xOf, (price) => viewport.priceToY(price)),
    markers,
    area,
    { ...inputs, coversBar },
  )
  // A round with a single trade so far has no way to draw.
  const connectors = [...ways.values()].filter((way) => way.length > 1)
  // Built from everything that is drawn, so the canvas can skip a scene that has not changed.
  return { area, bands, levels, markers, connectors, key: JSON.stringify([area, bands, levels, markers, connectors]) }
}

/**
 * Puts a buy's label below the bar and a sell's above it, then pushes it further out past labels
 * placed earlier.
 */
function placeMarker(
  { action, tone }: ReviewTradeMark,
  point: Point,
  extremes: readonly number[],
  placed: readonly PlacedMarker[],
  { left, right, top, bottom }: PlotArea,
  widthOf: SceneInputs['widthOf'],
): PlacedMarker {
  const text = action === 'buy' ? 'B' : 'S'
  // Leaves 6 px on either side of the letter.
  const width = Math.ceil(widthOf(text)) + 12
  const x = clamp(point.x - width / 2, left, right - width)
  const direction = action === 'buy' ? 1 : -1
  let y = action === 'buy' ? Math.max(...extremes) + MARKER_GAP : Math.min(...extremes) - MARKER_GAP - MARKER_HEIGHT
  // One pass is enough for a stack on the same bar: if the first two buys sit at 210 and 234, a
  // third starts at 210, moves to 234 for the first and to 258 for the second.
  for (const { label } of placed) {
    const isBeside = x < label.x + label.width + 4 && label.x < x + width + 4
    if (isBeside && Math.abs(label.y - y) < MARKER_STEP) y = label.y + direction * MARKER_STEP
  }
  return { ...point, tone, text, label: { x, y: clamp(y, top, bottom - MARKER_HEIGHT), width, height: MARKER_HEIGHT } }
}

/**
 * Turns the levels of all rounds into lines up to the cursor. The label positions set here are
 * provisional: the placement step replaces them or empties the text.
 */
function levelsOf(
  { timeline, cursor, t }: SceneInputs,
  xOf: (barIndex: number) => number | undefined,
  yOf: (price: number) => number,
): PlacedLevel[] {
  return timeline.rounds.flatMap(({ levels }) => {
    // Starts afresh in each round, so every round can name its kinds again.
    const named = new Set<string>()
    return levels.flatMap(({ kind, fromIndex, toIndex, price, pending }) => {
      if (fromIndex > cursor) return []
      const [x1, x2, y] = [xOf(fromIndex), xOf(Math.min(toIndex, cursor)), yOf(price)]
      if (x1 === undefined || x2 === undefined || !Number.isFinite(y)) return []
      const text = named.has(kind)
        ? ''
        : `${t(`miscUi.training.kind.${kind}`)} ${formatReviewPrice(price, timeline.priceScale)}`
      // Noted only once the line can be drawn. A level without a bar on the chart leaves the label
      // to the next of its kind.
      named.add(kind)
      return { kind, x1, x2, y, pending, text, labelX: x1 + 4, labelY: y - 8 }
    })
  })
}

/** Where a line is shorter than its label, that would cover the bars beside it. */
function hasRoom({ x1, x2 }: PlacedLevel, width: number): boolean {
  return x2 - x1 >= width
}

/** Puts each label above its line, or below it. Where it would cover a bar or another label, the line has none. */
function placeReviewLevelLabels(
  levels: PlacedLevel[],
  markers: readonly PlacedMarker[],
  { left, right, top, bottom }: PlotArea,
  { widthOf, coversBar }: Pick<SceneInputs, 'widthOf'> & { coversBar: (box: Rect) => boolean },
): PlacedLevel[] {
  const { legend, scale } = CORNERS
  // Boxes that a label must keep clear of. It starts with the two corners and the trade labels,
  // and grows with each label placed.
  const taken: Rect[] = [
    { x: left, y: top, ...legend },
    { x: right - scale.width, y: bottom - scale.height, ...scale },
    ...markers.map(({ label }) => label),
  ]
  // Maps the original level to its placed copy, so the result keeps the order of the input
  // although labels are placed by height.
  const placed = new Map<PlacedLevel, PlacedLevel>()
  // The filter yields a new array, so sorting does not reorder the caller's levels. Higher lines
  // choose their place first.
  const byHeight = levels
    .filter((level) => level.text && level.y >= top && level.y <= bottom && hasRoom(level, widthOf(level.text)))
    .sort((a, b) => a.y - b.y)
  for (const level of byHeight) {
    const width = Math.ceil(widthOf(level.text)) + 4
    const x = clamp(level.x1 + 4, left, right - width)
    const boxAt = (centre: number): Rect => ({ x, y: centre - LEVEL_HEIGHT / 2, width, height: LEVEL_HEIGHT })
    const isFree = (box: Rect) =>
      box.y >= top && box.y + box.height <= bottom && !taken.some((other) => collide(box, other)) && !coversBar(box)
    // For a line at y 100, the box above spans 85 to 99 and the one below 102 to 116, before any
    // move. Each try moves in one direction only, and the one above wins if both are free.
    const above = moveClear(boxAt(level.y - 8), taken, (other) => other.y - 1 - LEVEL_HEIGHT)
    const below = moveClear(boxAt(level.y + 9), taken, (other) => other.y + other.height + 1)
    const box = [above, below].find(isFree)
    if (!box) continue
    taken.push(box)
    placed.set(level, { ...level, labelX: box.x, labelY: box.y + LEVEL_HEIGHT / 2 })
  }
  // A level without a place for its label keeps its line.
  return levels.map((level) => placed.get(level) ?? { ...level, text: '' })
}

/**
 * Moves a box past whatever it hits until nothing is in the way. The caller's function must return
 * a y just beyond the obstacle, in the same direction every time, or the box could go back and
 * forth.
 */
function moveClear(start: Rect, taken: readonly Rect[], beyond: (other: Rect) => number): Rect {
  let box = start
  for (let move = 0; move < MAX_MOVES; move++) {
    const other = taken.find((candidate) => collide(box, candidate))
    if (!other) break
    box = { ...box, y: beyond(other) }
  }
  return box
}

function collide(a: Rect, b: Rect): boolean {
  // Asks for 2 px of space sideways and 1 px vertically. The moves above leave exactly that 1 px,
  // which no longer counts as a collision, so the two must change together.
  const isBeside = a.x < b.x + b.width + 2 && b.x < a.x + a.width + 2
  return isBeside && a.y < b.y + b.height + 1 && b.y < a.y + a.height + 1
}
