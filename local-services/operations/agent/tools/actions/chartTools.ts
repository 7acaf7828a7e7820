// What an answer can do to one chart. None of these tools changes anything: each checks what is asked for against what
// the question tells of the chart, and the page carries it out.
import { z } from 'zod'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import {
  defineTool,
  ToolRefusal,
  type Finding,
  type Reading,
} from '#local-services/operations/agent/tools/AgentTool.ts'
import { settingsIn } from '#local-services/operations/agent/tools/plainValues.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { DRAWN_SHAPE_TYPES, type DrawnShapeType } from '#packages/core/agent/actions/agentLayer.ts'
import {
  MAX_SHAPE_TEXT_LENGTH,
  MAX_SHAPES,
  SHAPE_TONES,
  type AgentShape,
  type ChartOp,
} from '#packages/core/agent/actions/ChartOp.ts'
import { describeResearchParams, isValidResearchParams } from '#packages/core/agent/actions/researchParams.ts'
import { ADVANCED_INDICATOR_TYPES } from '#packages/core/indicators/IndicatorConfig.ts'
import { splitCustomTimeframe } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { sourceIntervalOf } from '#packages/core/markets/timeframes/baseTimeframeOf.ts'
import { BUILTIN_TIMEFRAME_IDS } from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { isBarInterval } from '#packages/core/wire/bars.ts'

export const MAX_QUOTE_LENGTH = 400
/** Every tool that changes something is told which words of the question ask for it. */
export const quoteArg = z.string().max(MAX_QUOTE_LENGTH).optional().describe('The words that ask for this.')

/**
 * Spread into the arguments of each chart tool. The tools gather these two fields again as "where"
 * and hand them to proposeOp.
 */
export const chartArgs = {
  quote: quoteArg,
  chartId: z.string().optional().describe('Another chart, such as "chart-1".'),
}

export const timeArg = z.iso.datetime({ offset: true }).describe('As the chart names a bar.')

interface OnChart {
  quote?: string | undefined
  chartId?: string | undefined
}

/** Puts the operation into the answer. The data is what a language model reads of it. */
export function proposeOp(op: ChartOp, { quote, chartId }: OnChart, reading: Reading): Finding<object, never> {
  // This throws if the chart can't be used, so no operation is proposed for a chart that the
  // request doesn't know. A target is added only for a chart other than the question's own.
  const chartTarget = targetOf(chartId, reading)
  return {
    data: { proposed: op, happens: 'after the answer, and only if the user confirms it where that is asked for' },
    proposal: { type: 'chart_ops', payload: { chartOps: [op] }, quote, ...(chartTarget && { chartTarget }) },
  }
}

/** Undefined for the question's own chart. */
function targetOf(chartId: string | undefined, { request }: Reading): AgentAction['chartTarget'] {
  const { context, layout } = request
  if (!context) throw new ToolRefusal('chart_unavailable', 'The question came without a chart.')
  // Naming the question's own chart is the same as naming none.
  if (chartId === undefined || chartId === context.chartId) return undefined
  const pane = layout?.panes.find((other) => other.chartId === chartId)
  if (!pane) throw new ToolRefusal('chart_unavailable', 'There is no such chart.')
  const { instrumentId, interval } = pane
  // A target has to name its instrument, so an empty pane can't be one.
  if (!instrumentId) throw new ToolRefusal('chart_unavailable', 'Put an instrument on the new chart first.')
  return { chartId, instrumentId, interval }
}

/**
 * The time is optional because some shapes do without it. The drawing tool decides which ones.
 */
const pointArg = z.object({ time: timeArg.optional(), price: z.number() })
/**
 * z.enum needs a list with at least one entry, which Object.keys can't promise by its type.
 */
const SHAPE_NAMES = Object.keys(DRAWN_SHAPE_TYPES) as [DrawnShapeType, ...DrawnShapeType[]]

/** How a line looks. Colors are as "#f23645", and widths in CSS px. */
export const lookArgs = {
  color: z.string().regex(/^#[\da-f]{6}$/i),
  lineStyle: z.enum(['solid', 'dashed', 'dotted']),
  lineWidth: z.number().min(1).max(8),
}

const drawArgs = z.object({
  ...chartArgs,
  shapes: z
    .array(
      z.object({
        type: z.enum(SHAPE_NAMES),
        points: z
          .array(pointArg)
          .min(1)
          .max(3)
          .describe('A horizontal line needs no time, nor does a rectangle across the chart.'),
        tone: z.enum(SHAPE_TONES).default('neutral'),
        text: z.string().max(MAX_SHAPE_TEXT_LENGTH).optional(),
        dashed: z.boolean().optional(),
        look: z.object(lookArgs).partial().optional().describe('Only as the user asks for it.'),
        fibLevels: z.array(z.number()).max(10).optional(),
      }),
    )
    .min(1)
    .max(MAX_SHAPES),
})

/**
 * The form before parsing, in which "tone" may be missing because the schema fills it in.
 */
export type ShapeArguments = z.input<typeof drawArgs>['shapes'][number]

export const drawOnChart = defineTool({
  purpose: 'Draws lines, zones and labels on the chart, on a layer of their own beside the drawings of the user.',
  args: drawArgs,
  gives: undefined,
  hasOthersWords: false,
  // Checks the points of each shape, gives the shape a new id and fills in missing times from the
  // visible range. One bad shape refuses the whole drawing.
  run({ shapes, ...where }: z.output<typeof drawArgs>, reading) {
    const { visibleFromMs = 0, visibleToMs: shownToMs = 0 } = reading.request.context ?? {}
    // Another chart's market may have closed before the question's own. Nothing can be drawn behind its last bar.
    const { instrumentId = '' } = targetOf(where.chartId, reading) ?? reading.request.context ?? {}
    const instrument = reading.markets.catalogue.find(instrumentId)
    const last = instrument && reading.markets.newestBars(instrument, '1m', 1).at(-1)
    // The right edge is the earlier of the end of the view and the start of the newest minute bar.
    // If the view ends at 1,000,000 ms and that bar starts at 940,000, missing times become
    // 940,000. Without a bar, Infinity leaves the end of the view as it is.
    const visibleToMs = Math.min(shownToMs, last?.startMs ?? Infinity)
    const drawn = shapes.map(({ type, points, tone, text, dashed, look, fibLevels }): AgentShape => {
      const pointCount = DRAWN_SHAPE_TYPES[type]
      if (points.length !== pointCount)
        throw new ToolRefusal('invalid_arguments', `A ${type} has ${pointCount} points.`)
      // A zone between two prices spans what the chart shows.
      const isZone = type === 'rectangle' && points.every(({ time }) => time === undefined)
      // A shape with one point passes without a time. One with more needs all of them, except for
      // a rectangle that has none at all; a rectangle with a single time is refused.
      if (pointCount > 1 && !isZone && points.some(({ time }) => time === undefined)) {
        throw new ToolRefusal('invalid_arguments', `The "time" of a point is missing. A ${type} needs it for each.`)
      }
      return withoutUndefined({
        id: reading.newShapeId(),
        type,
        points: points.map(({ time, price }, index) => {
          // In a zone, the first point takes the left edge and the second the right edge. A lone
          // point without a time takes the right edge.
          const edgeMs = isZone && index === 0 ? visibleFromMs : visibleToMs
          return { timeMs: time ? Date.parse(time) : edgeMs, price }
        }),
        tone,
        text,
        lineStyle: dashed ? ('dashed' as const) : undefined,
        look: look && withoutUndefined(look),
        fibLevels,
      })
    })
    return proposeOp({ kind: 'draw', shapes: drawn }, where, reading)
  },
})

const eraseArgs = z.object({
  ...chartArgs,
  ids: z.array(z.string()).max(MAX_SHAPES).optional().describe('The shapes to erase. Without them: the latest ones.'),
})

export const eraseChartDrawings = defineTool({
  purpose:
    'Erases shapes that you have drawn on the chart in this conversation, never those of the user. Tells how many are left.',
  args: eraseArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ ids, ...where }: z.output<typeof eraseArgs>, reading) {
    // shapesOnChart counts only what has been applied. Erasures that are merely proposed so far
    // are taken off here, so that a further call chooses among the remaining shapes.
    const erased = reading
      .proposals()
      .flatMap(({ payload }) => payload.chartOps ?? [])
      .flatMap((op) => (op.kind === 'erase' ? op.shapes.map(({ id }) => id) : []))
    const drawn = shapesOnChart(where.chartId, reading).filter(({ id }) => !erased.includes(id))
    // Ids that aren't on the chart are passed over, and the call fails only if none is left.
    // Without ids, the end of the list is taken, which holds the shapes added last.
    const chosen = ids ? drawn.filter(({ id }) => ids.includes(id)) : drawn.slice(-MAX_SHAPES)
    if (chosen.length === 0) throw new ToolRefusal('drawing_already_removed', 'None of your shapes is on the chart.')
    const { data, ...finding } = proposeOp({ kind: 'erase', shapes: chosen }, where, reading)
    // With five shapes and two of them chosen, "left" is 3.
    return { ...finding, data: { ...data, left: drawn.length - chosen.length } }
  },
})

/** What earlier answers have drawn on the chart's instrument, and neither an undo nor a later answer has erased. */
export function shapesOnChart(chartId: string | undefined, reading: Reading): AgentShape[] {
  // targetOf gives undefined for the question's own chart and throws if there is no context, so
  // the context is there when it is needed.
  const { instrumentId: shown } = targetOf(chartId, reading) ?? reading.request.context!
  // The actions are replayed in their order: a drawing adds its shapes and an erasure takes them
  // out. The map keeps the order in which shapes were added, on which erasing the latest ones
  // relies.
  const shapes = new Map<string, AgentShape>()
  for (const { action, instrumentId } of reading.earlierActions()) {
    const { state, chartOps = [], chartOpResults = [] } = action
    // Shapes belong to an instrument, so those drawn on another one are skipped even if the same
    // chart showed it.
    if (state !== 'applied' || instrumentId !== shown) continue
    for (const { index, status, objectIds } of chartOpResults) {
      // A result points to its operation by position in the list, and an index without an
      // operation falls through the check below.
      const op = chartOps[index]
      if (status !== 'applied' || (op?.kind !== 'draw' && op?.kind !== 'erase')) continue
      // An operation may have worked for some of its shapes only, so the ids in the result decide
      // which of them count.
      for (const shape of op.shapes.filter(({ id }) => objectIds.includes(id))) {
        if (op.kind === 'draw') shapes.set(shape.id, shape)
        else shapes.delete(shape.id)
      }
    }
  }
  return [...shapes.values()]
}

const researchArgs = z.object({
  ...chartArgs,
  op: z.enum(['open', 'close', 'configure']),
  tool: z.enum(ADVANCED_INDICATOR_TYPES),
  params: z.record(z.string(), z.unknown()).optional().describe('For "configure".'),
})

export const setResearchTool = defineTool({
  purpose: "Opens, closes or sets one of the chart's own analyses, such as ChanLun or the volume profile.",
  args: researchArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ op, tool, params: given, ...where }: z.output<typeof researchArgs>, reading) {
    // settingsIn gets the check of this very tool to judge the settings by.
    const params = given && settingsIn(given, (settings) => isValidResearchParams(tool, settings))
    // Only "configure" insists on valid settings. If there are none, an empty set is checked, and
    // the refusal then names the settings that the tool has.
    if (op === 'configure' && !isValidResearchParams(tool, params ?? {})) {
      const settings = describeResearchParams(tool) || 'none'
      throw new ToolRefusal('invalid_arguments', `The settings of ${tool}: ${settings}.`)
    }
    return proposeOp({ kind: 'research_tool', op, tool, ...(params && { params }) }, where, reading)
  },
})

const viewArgs = z.object({
  ...chartArgs,
  op: z.enum(['set_timeframe', 'zoom_range', 'scroll_to']),
  timeframe: z
    .string()
    .max(24)
    .optional()
    .describe('Such as "5m", "1h", "1d" or "intraday", or "custom_90m" for any other.'),
  from: timeArg.optional(),
  to: timeArg.optional(),
})

export const setChartView = defineTool({
  purpose: 'Changes the timeframe of the chart, or the time that it shows.',
  args: viewArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ op, timeframe, from, to, ...where }: z.output<typeof viewArgs>, reading) {
    // Parsing an empty text gives NaN, so a missing time needs no test of its own.
    const [fromMs, toMs] = [Date.parse(from ?? ''), Date.parse(to ?? '')]
    // This comes before the checks on time, as a change of timeframe needs neither "from" nor
    // "to".
    if (op === 'set_timeframe') return proposeOp(timeframeOp(timeframe ?? '', where, reading), where, reading)
    if (Number.isNaN(fromMs)) throw new ToolRefusal('invalid_arguments', '"from" is missing.')
    if (op === 'scroll_to') return proposeOp({ kind: 'view', op, barMs: fromMs }, where, reading)
    // Written as a negation so that a missing "to" is refused as well: a comparison with NaN is
    // false.
    if (!(toMs > fromMs)) throw new ToolRefusal('invalid_arguments', '"to" must be after "from".')
    return proposeOp({ kind: 'view', op, fromMs, toMs }, where, reading)
  },
})

/**
 * Accepts a built-in timeframe as it is, or a custom one that can be split and whose source bars
 * exist.
 */
function timeframeOp(timeframe: string, { chartId }: OnChart, reading: Reading): ChartOp {
  const { context, customTimeframes = [] } = reading.request
  // The comparison is with the chart that is meant, which may be another pane than the question's
  // own.
  const shown = targetOf(chartId, reading)?.interval ?? context?.interval
  if (timeframe === shown) throw new ToolRefusal('view_no_change', 'The chart has this timeframe already.')
  if (BUILTIN_TIMEFRAME_IDS.includes(timeframe)) return { kind: 'view', op: 'set_timeframe', interval: timeframe }
  if (!splitCustomTimeframe(timeframe) || !isBarInterval(sourceIntervalOf(timeframe))) {
    throw new ToolRefusal('unsupported_timeframe')
  }
  // A label that the user's list has for this timeframe goes first. Otherwise "custom_90m" is
  // shown as "90m".
  const label = customTimeframes.find(({ id }) => id === timeframe)?.label ?? timeframe.replace('custom_', '')
  return { kind: 'view', op: 'set_timeframe', interval: 'custom', customTimeframe: { id: timeframe, label } }
}

/**
 * Turns an id that the catalogue doesn't have into a refusal, so that callers can go on with an
 * instrument in hand.
 */
export function findListed(instrumentId: string, { markets }: Reading): Instrument {
  const instrument = markets.catalogue.find(instrumentId)
  if (!instrument) throw new ToolRefusal('unknown_instrument')
  return instrument
}
