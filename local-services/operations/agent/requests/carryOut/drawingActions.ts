// Draws on the chart, and changes or removes what is drawn there.
import { shapesOfLevels } from '#local-services/operations/agent/actions/shapesOfLevels.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { levels } from '#local-services/operations/agent/answerer/instrument/barTopics.ts'
import { tellTrendLine } from '#local-services/operations/agent/answerer/analyses/patternTopics.ts'
import type { ShapeArguments } from '#local-services/operations/agent/tools/actions/chartTools.ts'
import { quotedPrice } from '#local-services/operations/agent/wording/figures.ts'
import {
  CAN_DRAW,
  HIDES_MARKS,
  NO_DRAWINGS,
  OTHER_MARKS,
  WHICH_DRAWING,
} from '#local-services/operations/agent/wording/refusals.ts'
import { term } from '#local-services/operations/agent/wording/terms.ts'
import type { DrawingPatch } from '#packages/core/agent/actions/AgentAction.ts'
import { MAX_SHAPES, type AgentShape } from '#packages/core/agent/actions/ChartOp.ts'
import { inChunks } from '#packages/core/records/inChunks.ts'
import type { Around, HandlersOf } from './ActionHandler.ts'
import { chartBars, spanIn } from './chartDays.ts'
import { drawingsMeant, marksMeant, typesNamed } from './drawingsMeant.ts'
import { barsInView, findPrice, isNoPriceOf, movedTo } from './pricesMeant.ts'
import type {
  ActionOf,
  DrawingAction,
  DrawingsMeant,
  DrawingType,
  Look,
  PriceMeant,
} from '#local-services/operations/agent/requests/RequestedAction.ts'

/**
 * The `Record` makes the compiler ask for an entry here whenever a `DrawingType` is added.
 */
const DRAW: Record<DrawingType, (answering: Answering, action: ActionOf<'draw'>) => Promise<unknown>> = {
  horizontalLine: drawLines,
  rectangle: drawZone,
  trendLine: drawTrendLine,
  fibonacci: drawFibonacci,
}

/**
 * Two sorts of drawing are handled here. The agent's own marks come from `marksMeant` and are
 * erased or drawn anew, while the user's come from `drawingsMeant` and are edited in place with
 * `edit_member_drawings`. A request may match both, so most changes look at the two lists before
 * acting.
 */
export const DRAWING_ACTIONS: HandlersOf<DrawingAction> = {
  draw: (answering, action) => DRAW[action.type](answering, action),

  /** The levels are told as well, unless the answer has some already: a line without its reason says little. */
  async drawLevels(answering, { side }) {
    answering.startParagraph()
    if (answering.levels().length === 0) await levels.answer(answering, undefined)
    // The levels are read again here, since answering the topic may have just added them. Without
    // a side, both kinds are drawn.
    const shown = answering.levels().filter(({ kind }) => side === undefined || kind === side)
    if (shown.length > 0) await answering.use('draw_on_chart', { shapes: shapesOfLevels(shown) })
  },

  async moveDrawing(answering, { to, ...action }) {
    const meant = { ...action, type: 'horizontalLine' }
    const marks = marksMeant(answering.reading, meant)
    const lines = drawingsMeant(answering.reading, meant)
    // Exactly one line has to match, counting the user's and the agent's together. This also makes
    // the non-null access below hold: one of the two lists has an entry.
    if (marks.length + lines.length !== 1) return answering.say(WHICH_DRAWING)
    const instrument = answering.instrument()
    const moved = movedTo(to, (lines[0] ?? marks[0])!.points[0]!.price)
    const price = instrument ? quotedPrice(instrument, moved) : moved
    if (lines[0]) return answering.use('edit_member_drawings', { op: 'update', ids: [lines[0].id], patch: { price } })
    // The new `points` replace the old ones whole, so only the price goes along. Look, text and
    // tone come from the former mark.
    await redraw(answering, marks, { points: [{ price }] })
  },

  // The same look serves twice: as a patch for the user's drawings, and merged into the marks that
  // are drawn again.
  setDrawings: (answering, { look, ...meant }, around) =>
    change(answering, { op: 'update', patch: look }, meant, around, (marks) => redraw(answering, marks, { look })),

  removeDrawings: (answering, meant, around) =>
    change(answering, { op: 'remove' }, meant, around, (marks) => erase(answering, marks)),

  // Hiding and showing skip `change`, because they apply to the user's drawings alone. If only
  // marks of the agent match, `editUsers` says so.
  hideDrawings: (answering, meant, around) =>
    editUsers(answering, { op: 'update', patch: { visible: false } }, meant, around),
  showDrawings: (answering, meant, around) =>
    editUsers(answering, { op: 'update', patch: { visible: true } }, meant, around),
}

type Edit = { op: 'remove' } | { op: 'update'; patch: DrawingPatch }

/** "The trend line" may be the user's or a mark of the agent, and "all lines" are those of both. */
async function change(
  answering: Answering,
  edit: Edit,
  meant: DrawingsMeant,
  around: Around,
  changeMarks: (marks: readonly AgentShape[]) => Promise<unknown>,
): Promise<unknown> {
  const { reading } = answering
  const marks = marksMeant(reading, meant, around.kept.drawings)
  const lines = drawingsMeant(reading, meant)
  const areAll = meant.howMany === 'all'
  // Asked before anything is touched, so an unclear request leaves both the marks and the user's
  // drawings as they were.
  if (!areAll && marks.length + lines.length > 1) return answering.say(WHICH_DRAWING)
  await changeMarks(marks)
  if (meant.whose === 'agent') return marks.length === 0 ? answering.say(OTHER_MARKS) : undefined
  const { total, drawings } = reading.request.userDrawings ?? { total: 0, drawings: [] }
  // The request may carry fewer drawings than the user has: with a `total` of 120 and 100 sent
  // along, 20 can't be matched here. A price rules this out, because only drawings that came along
  // can be compared by price.
  const mayBeMore = areAll && meant.price === undefined && total > drawings.length
  // Once marks were changed and nothing of the user's can match, the work is done, and going on
  // would add a needless refusal. With no marks at all, `editUsers` runs even without a match,
  // since it chooses what to say.
  return marks.length === 0 || lines.length > 0 || mayBeMore ? editUsers(answering, edit, meant, around) : undefined
}

async function erase(answering: Answering, marks: readonly AgentShape[]): Promise<void> {
  // One call takes at most `MAX_SHAPES` ids, so longer lists are split.
  for (const some of inChunks(marks, MAX_SHAPES)) {
    await answering.use('erase_chart_drawings', { ids: some.map(({ id }) => id) })
  }
}

/** The page can't change a mark, only draw another one in its place. */
async function redraw(
  answering: Answering,
  marks: readonly AgentShape[],
  changed: Partial<Pick<ShapeArguments, 'points' | 'look'>>,
): Promise<void> {
  await erase(answering, marks)
  const shapes = marks.map((mark) => {
    const shape = drawnAgain(mark)
    // Points are replaced as a whole, but the look is merged key by key: what the request names
    // wins, and the rest of the mark's look stays. Putting `look` after `...changed` matters, as
    // the spread would otherwise overwrite the merged one.
    return { ...shape, ...changed, look: { ...shape.look, ...changed.look } }
  })
  for (const some of inChunks(shapes, MAX_SHAPES)) await answering.use('draw_on_chart', { shapes: some })
}

/** Where the words leave open whether one or all are meant, all can be hidden, since that loses nothing. */
async function editUsers(answering: Answering, edit: Edit, meant: DrawingsMeant, { kept }: Around): Promise<unknown> {
  const { userDrawings } = answering.reading.request
  // Only those of the question's own chart are known.
  if (!userDrawings) return answering.say(WHICH_DRAWING)
  const { drawings, total } = userDrawings
  const found = drawingsMeant(answering.reading, meant)
  // "Hide the lines" without a number passes for all of them, while removing or restyling several
  // needs a clear "all".
  const isForAll =
    meant.howMany === 'all' || (meant.howMany === undefined && edit.op === 'update' && edit.patch.visible !== undefined)
  if (found.length > 1 && !isForAll) return answering.say(WHICH_DRAWING)
  const use = (which: { ids?: string[]; type?: string; all?: boolean; except?: string[] }) =>
    answering.use('edit_member_drawings', { ...edit, ...which })
  // Ids reach only the drawings that came along, so here the page is told a type, or all, instead.
  // With a price this is skipped, and the match below goes by id.
  if (total > drawings.length && meant.price === undefined) {
    // Older drawings didn't travel with the question. The page finds those of a type.
    const except = kept.drawings.flatMap(({ type }) => (type ? typesNamed(type) : []))
    if (meant.type === undefined) return use({ all: true, except })
    // One word may stand for several types, and each gets its own call.
    for (const type of typesNamed(meant.type)) await use({ type })
    return undefined
  }
  if (found.length > 0) return use({ ids: found.map(({ id }) => id) })
  // Nothing else matched, but the request named drawings to keep, so there is nothing to complain
  // about.
  if (kept.drawings.length > 0) return undefined
  if (edit.op === 'update' && marksMeant(answering.reading, meant).length > 0) {
    return answering.say(HIDES_MARKS)
  }
  // Drawings exist but none fits the words, or there are none at all.
  return answering.say(total > 0 ? WHICH_DRAWING : NO_DRAWINGS)
}

/**
 * Turns a mark back into the arguments that draw it: times become ISO strings and the line style a
 * flag. The id is left out. `toISOString` throws on an invalid time, so `timeMs` has to be a real
 * one.
 */
export function drawnAgain({ type, points, lineStyle, tone, text, look, fibLevels }: AgentShape): ShapeArguments {
  return {
    type: type as ShapeArguments['type'],
    points: points.map(({ timeMs, price }) => ({ time: new Date(timeMs).toISOString(), price })),
    dashed: lineStyle === 'dashed',
    tone,
    text,
    look,
    fibLevels,
  }
}

/** One that the agent has drawn at the same price makes room: "Draw a line at 1950", and then "call it support". */
async function drawLines(answering: Answering, { prices = [], look, label }: ActionOf<'draw'>): Promise<unknown> {
  const instrument = answering.instrument()
  if (!instrument || prices.length === 0) return answering.say(CAN_DRAW)
  const marks = marksMeant(answering.reading, { type: 'horizontalLine', whose: 'agent' })
  const shapes: ShapeArguments[] = []
  const former: AgentShape[] = []
  // The loop only collects. Erasing and drawing wait until all prices are checked, so a refusal
  // halfway leaves the chart unchanged. A price that can't be found is skipped, but a plain number
  // that can't be a price of this instrument refuses the whole request.
  for (const meant of prices) {
    const found = await findPrice(answering, meant, instrument)
    if (!found) continue
    if (typeof meant === 'number' && isNoPriceOf(answering, instrument, meant)) return answering.say(CAN_DRAW)
    const same = marks.filter(({ points }) => points[0]!.price === found.price)
    former.push(...same)
    const isLevel = typeof meant === 'object' && 'level' in meant
    // The new line takes over the look and text of the mark it replaces, except where the request
    // gives its own. A price the user typed is drawn solid, one worked out from a level or an
    // extreme dashed.
    shapes.push({
      type: 'horizontalLine',
      points: [{ price: found.price }],
      dashed: typeof meant !== 'number',
      look: same[0]?.look ? { ...same[0].look, ...look } : look,
      ...(isLevel && { tone: meant.level }),
      text: label ? answering.asWritten(label) : same[0]?.text,
    })
  }
  await erase(answering, former)
  for (const some of inChunks(shapes, MAX_SHAPES)) await answering.use('draw_on_chart', { shapes: some })
}

async function drawZone(answering: Answering, { prices = [], look }: ActionOf<'draw'>): Promise<unknown> {
  // Only plain numbers count as edges. 1900 together with "the high" leaves one point, and that is
  // refused like three would be.
  const points = prices.flatMap((price) => (typeof price === 'number' ? { price } : []))
  if (points.length !== 2) return answering.say(CAN_DRAW)
  return answering.use('draw_on_chart', { shapes: [{ type: 'rectangle', points, look }] })
}

async function drawTrendLine(answering: Answering, action: ActionOf<'draw'>): Promise<unknown> {
  // With ends given, the line runs between them. Otherwise the line that `tellTrendLine` finds is
  // drawn, and without one nothing is.
  if (action.prices?.length) return drawBetween(answering, 'trendLine', action.prices, action.look)
  answering.startParagraph()
  const { line } = (await tellTrendLine(answering)) ?? {}
  if (!line) return undefined
  const tone = line.direction === 'rising' ? 'support' : 'resistance'
  const text = term('trendLine', answering.reading.language)
  return answering.use('draw_on_chart', {
    shapes: [{ type: 'ray', points: [line.from, line.to], tone, text, look: action.look }],
  })
}

function drawFibonacci(answering: Answering, { prices, look }: ActionOf<'draw'>): Promise<unknown> {
  // Without prices the retracement spans the high and the low of the bars in view.
  return drawBetween(answering, 'fibRetracement', prices?.length ? prices : [{ of: 'high' }, { of: 'low' }], look)
}

/** Between two extremes, each of the days that are named, or of the bars in view. */
async function drawBetween(
  answering: Answering,
  type: 'trendLine' | 'fibRetracement',
  ends: readonly PriceMeant[],
  look: Look | undefined,
): Promise<unknown> {
  const points: { time: string; price: number }[] = []
  for (const end of ends) {
    const point = typeof end === 'object' && 'of' in end ? await extremeOf(answering, end) : undefined
    // Between which two bars a price lies, nobody can tell.
    if (!point) return answering.say(CAN_DRAW)
    points.push(point)
  }
  if (points.length !== 2) return answering.say(CAN_DRAW)
  // Ordered by time, not as spoken: a low on March 3 and a high on March 10 give the low first,
  // even if the high was named first. ISO strings in UTC sort as text in the order of time.
  const inOrder = points.toSorted((one, other) => one.time.localeCompare(other.time))
  return answering.use('draw_on_chart', { shapes: [{ type, points: inOrder, look }] })
}

async function extremeOf(answering: Answering, { of, days }: Extract<PriceMeant, { of: unknown }>) {
  const span = days === undefined ? undefined : spanIn(answering, days)
  // Days that can't be understood give no point. Falling back to the bars in view would mark an
  // extreme of the wrong days.
  if (days !== undefined && !span) return undefined
  // The span ends where the next day begins, so one millisecond less keeps that day's first bar
  // out.
  const range = span && { fromMs: Date.parse(span.from), toMs: Date.parse(span.to) - 1 }
  const bars = range ? (await chartBars(answering, range)).bars : await barsInView(answering)
  const side = of === 'low' ? -1 : 1
  const [first, ...others] = bars
  if (!first || (of !== 'high' && of !== 'low')) return undefined
  // For a low the sign is turned, so that "greater" means lower. With lows of 101, 99 and 99, the
  // second bar wins by (99 - 101) * -1 = 2, and the third, with a difference of 0, doesn't replace
  // it: the earliest of equal extremes stays.
  const bar = others.reduce((best, one) => ((one[of] - best[of]) * side > 0 ? one : best), first)
  return { time: new Date(bar.startMs).toISOString(), price: bar[of] }
}
