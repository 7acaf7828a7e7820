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
import { indicatorParamsArg, indicatorParamsWith } from '#local-services/operations/agent/tools/indicatorParams.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { DRAWN_SHAPE_TYPES, type DrawnShapeType } from '#packages/core/agent/actions/agentLayer.ts'
import {
  CLEAR_SCOPES,
  MAX_SHAPES,
  SHAPE_TONES,
  type AgentShape,
  type ChartOp,
  type IndicatorOp,
} from '#packages/core/agent/actions/ChartOp.ts'
import {
  fitsIndicatorLines,
  isValidIndicatorStyle,
  readIndicatorSource,
  readIndicatorTimeframes,
  styledLineCount,
} from '#packages/core/agent/actions/indicatorSettings.ts'
import { describeResearchParams, isValidResearchParams } from '#packages/core/agent/actions/researchParams.ts'
import type { AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import { isValidIndicatorNoteEvidence } from '#packages/core/analysis/agentNoteChecks.ts'
import type { AgentIndicatorNote, AgentNoteTarget } from '#packages/core/analysis/agentNotes.ts'
import { NOTE_LINES, VOLUME_NOTE_LINE } from '#packages/core/analysis/noteLines.ts'
import { ADVANCED_INDICATOR_TYPES, type IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta, INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { splitCustomTimeframe } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { sourceIntervalOf } from '#packages/core/markets/timeframes/baseTimeframeOf.ts'
import { BUILTIN_TIMEFRAME_IDS } from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { isBarInterval } from '#packages/core/wire/bars.ts'

/** Every tool that changes something is told which words of the question ask for it. */
export const quoteArg = z.string().max(400).optional().describe('The words that ask for this.')

export const chartArgs = {
  quote: quoteArg,
  chartId: z
    .string()
    .optional()
    .describe('One of the other charts, such as "chart-1". Without it: the chart of the question.'),
}

const timeArg = z.iso.datetime({ offset: true }).describe('The opening time of a bar.')

interface OnChart {
  quote?: string | undefined
  chartId?: string | undefined
}

/** Puts the operation into the answer. The data is what a language model reads of it. */
export function proposeOp(op: ChartOp, { quote, chartId }: OnChart, reading: Reading): Finding<object, never> {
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
  if (chartId === undefined || chartId === context.chartId) return undefined
  const pane = layout?.panes.find((other) => other.chartId === chartId)
  if (!pane) throw new ToolRefusal('chart_unavailable', 'There is no such chart.')
  const { instrumentId, interval } = pane
  return { chartId, instrumentId, interval }
}

const pointArg = z.object({ time: timeArg.optional(), price: z.number() })
const SHAPE_NAMES = Object.keys(DRAWN_SHAPE_TYPES) as [DrawnShapeType, ...DrawnShapeType[]]

const drawArgs = z.object({
  ...chartArgs,
  shapes: z
    .array(
      z.object({
        type: z.enum(SHAPE_NAMES),
        points: z.array(pointArg).min(1).max(3).describe('A horizontal line needs no time.'),
        tone: z.enum(SHAPE_TONES).default('neutral'),
        text: z.string().max(40).optional(),
        dashed: z.boolean().optional(),
        fibLevels: z.array(z.number()).max(10).optional(),
      }),
    )
    .min(1)
    .max(MAX_SHAPES),
})

export type ShapeArguments = z.input<typeof drawArgs>['shapes'][number]

export const drawOnChart = defineTool({
  purpose: 'Draws lines, zones and labels on the chart, on a layer of their own beside the drawings of the user.',
  args: drawArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ shapes, ...where }: z.output<typeof drawArgs>, reading) {
    const anchorMs = reading.request.context?.visibleToMs ?? 0
    const drawn = shapes.map(({ type, points, tone, text, dashed, fibLevels }): AgentShape => {
      const pointCount = DRAWN_SHAPE_TYPES[type]
      if (points.length !== pointCount)
        throw new ToolRefusal('invalid_arguments', `A ${type} has ${pointCount} points.`)
      return withoutUndefined({
        id: reading.newShapeId(),
        type,
        points: points.map(({ time, price }) => ({ timeMs: time ? Date.parse(time) : anchorMs, price })),
        tone,
        text,
        lineStyle: dashed ? ('dashed' as const) : undefined,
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
  purpose: 'Erases shapes that you have drawn on the chart in this conversation, never those of the user.',
  args: eraseArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ ids, ...where }: z.output<typeof eraseArgs>, reading) {
    const drawn = shapesOnChart(where.chartId, reading)
    const chosen = ids ? drawn.filter(({ id }) => ids.includes(id)) : drawn.slice(-MAX_SHAPES)
    if (chosen.length === 0) throw new ToolRefusal('drawing_already_removed', 'None of your shapes is on the chart.')
    return proposeOp({ kind: 'erase', shapes: chosen }, where, reading)
  },
})

/** What earlier answers have drawn on the chart's instrument, and neither an undo nor a later answer has erased. */
function shapesOnChart(chartId: string | undefined, reading: Reading): AgentShape[] {
  const { instrumentId: shown } = targetOf(chartId, reading) ?? reading.request.context!
  const shapes = new Map<string, AgentShape>()
  for (const { action, instrumentId } of reading.earlierActions()) {
    const { state, chartOps = [], chartOpResults = [] } = action
    if (state !== 'applied' || instrumentId !== shown) continue
    for (const { index, status, objectIds } of chartOpResults) {
      const op = chartOps[index]
      if (status !== 'applied' || (op?.kind !== 'draw' && op?.kind !== 'erase')) continue
      for (const shape of op.shapes.filter(({ id }) => objectIds.includes(id))) {
        if (op.kind === 'draw') shapes.set(shape.id, shape)
        else shapes.delete(shape.id)
      }
    }
  }
  return [...shapes.values()]
}

const perLine = <Item extends z.ZodType>(item: Item) => z.array(item.nullable()).max(8).optional()

const indicatorArgs = z.object({
  ...chartArgs,
  op: z.enum(['open', 'close', 'configure', 'clear']),
  indicatorId: z
    .string()
    .max(96)
    .optional()
    .describe(
      'As the list of indicators has it, such as "MACD", or the instanceId of one on the chart. Not for "clear".',
    ),
  scope: z.enum(CLEAR_SCOPES).optional().describe('What "clear" removes.'),
  params: indicatorParamsArg.optional(),
  style: z
    .object({
      colors: perLine(z.string().regex(/^#[\da-f]{6}$/i)),
      lineStyles: perLine(z.enum(['solid', 'dashed', 'dotted'])),
      lineWidth: z.number().min(1).max(4).optional(),
      lineWidths: perLine(z.number().min(1).max(4)),
      lineVisibility: perLine(z.boolean()),
    })
    .optional()
    .describe('One entry for each line. Null leaves a line as it is.'),
  visible: z.boolean().optional().describe('For "configure".'),
  visibleTimeframes: z.array(z.string()).max(20).optional(),
  source: z.string().max(96).optional().describe('A price such as "hl2", or the id of another indicator on the chart.'),
  panel: z.enum(['main', 'sub']).optional().describe('For "open".'),
})

export const setChartIndicator = defineTool({
  purpose: 'Opens, closes or sets an indicator on the chart, or clears the indicators.',
  args: indicatorArgs,
  gives: undefined,
  hasOthersWords: false,
  run(args: z.output<typeof indicatorArgs>, reading) {
    const { quote, chartId, op, scope, ...settings } = args
    const where = { quote, chartId }
    if (op === 'clear') return proposeOp({ kind: 'indicator_clear', scope: scope ?? 'indicators' }, where, reading)
    const { id: indicatorId, type } = findIndicator(args.indicatorId ?? '', op, reading)
    const indicator = withoutUndefined({ ...settings, op, indicatorId })
    checkIndicatorOp(indicator, type)
    return proposeOp({ kind: 'indicator', indicator }, where, reading)
  },
})

interface FoundIndicator {
  /** As the page knows it. */
  id: string
  type: string
}

/** Only what is on the chart can be closed or set. */
function findIndicator(id: string, op: 'open' | 'close' | 'configure', { request }: Reading): FoundIndicator {
  const { available = [], active = [] } = request.indicators ?? {}
  const isNamed = (entry: { id?: string | undefined }) => entry.id?.toLowerCase() === id.toLowerCase()
  if (op === 'open') {
    // A page that tells of no indicators has the built-in ones all the same.
    const known = available.find(isNamed)?.id ?? (available.length === 0 && INDICATOR_META_MAP.has(id) ? id : undefined)
    if (known) return { id: known, type: known }
    throw new ToolRefusal('unknown_indicator', 'No such indicator.')
  }
  const shown = findShownIndicator(id, active)
  if (!shown) throw new ToolRefusal('unknown_indicator', 'It is not on the chart.')
  const { instanceId, id: type = instanceId } = shown
  return { id: isNamed(shown) ? type : instanceId, type }
}

type ShownIndicator = AgentIndicators['active'][number]

/** Finds it by its type, if the chart has only one of that, or by its own name. */
function findShownIndicator(id: string, active: readonly ShownIndicator[]): ShownIndicator | undefined {
  const isNamed = (name: string) => name.toLowerCase() === id.toLowerCase()
  const ofType = active.filter((entry) => isNamed(entry.id ?? ''))
  if (ofType.length > 1) {
    const ids = ofType.map(({ instanceId, params }) => `"${instanceId}" ${JSON.stringify(params)}`)
    throw new ToolRefusal('unknown_indicator', `The chart has several. Name one of them: ${ids.join(', ')}.`)
  }
  return ofType[0] ?? active.find(({ instanceId }) => isNamed(instanceId))
}

/** Refuses what the page would refuse, as long as the answer can still be another. */
function checkIndicatorOp({ op, params = {}, style, visible, visibleTimeframes, source }: IndicatorOp, type: string) {
  const require = (isFine: boolean, problem: string) => {
    if (!isFine) throw new ToolRefusal('invalid_arguments', problem)
  }
  const hasParams = Object.keys(params).length > 0
  const hasLook = [style, visibleTimeframes, source].some((field) => field !== undefined)
  require(visible === undefined || op === 'configure', '"visible" is for "configure" alone.')
  if (op === 'close') return require(!hasLook, '"close" takes no settings.')
  require(op === 'open' || hasParams || hasLook || visible !== undefined, 'There is nothing to set.')

  const meta = getIndicatorMeta(type)
  if (!meta) return require(!hasParams && !hasLook, 'A script can only be opened, closed, shown and hidden.')
  indicatorParamsWith(meta, params)
  if (style) {
    const lineCount = styledLineCount(type)
    require(isValidIndicatorStyle(style), 'The style sets nothing.')
    require(fitsIndicatorLines(type, style), `Only ${lineCount} lines of ${type} have a width and can be hidden.`)
  }
  require(!visibleTimeframes || !!readIndicatorTimeframes(visibleTimeframes), 'There is no such timeframe.')
  const input = source === undefined ? undefined : readIndicatorSource(type, source)
  const isKnownInput = input && ('price' in input || INDICATOR_META_MAP.has(input.indicatorType))
  require(source === undefined || !!isKnownInput, `${type} can't be computed from "${source}".`)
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
  run({ op, tool, params, ...where }: z.output<typeof researchArgs>, reading) {
    if (op === 'configure' && !isValidResearchParams(tool, params ?? {})) {
      const settings = describeResearchParams(tool) || 'none'
      throw new ToolRefusal('invalid_arguments', `The settings of ${tool}: ${settings}.`)
    }
    return proposeOp({ kind: 'research_tool', op, tool, ...(params && { params }) }, where, reading)
  },
})

const noteArgs = z.object({
  ...chartArgs,
  indicatorId: z
    .string()
    .max(96)
    .describe(`"VOLUME", or an indicator: ${Object.keys(NOTE_LINES).join(', ')}, or the instanceId of such a one.`),
  params: indicatorParamsArg
    .optional()
    .describe('For an indicator that this answer opens with other than the usual ones.'),
  notes: z
    .array(
      z.object({
        kind: z.enum(['point', 'hline', 'zone', 'span']),
        tone: z.enum(['bullish', 'bearish', 'neutral']).optional(),
        text: z.string().max(24).optional(),
        time: timeArg.optional(),
        toTime: timeArg.optional(),
        value: z.number().optional(),
        toValue: z.number().optional(),
        line: z.string().optional().describe('The output line on which a point sits.'),
      }),
    )
    .min(1)
    .max(8),
})

export const noteOnIndicator = defineTool({
  purpose: "Writes short notes on the values in an indicator's panel, or on the volume bars.",
  args: noteArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ indicatorId, params, notes, ...where }: z.output<typeof noteArgs>, reading) {
    const target = noteTargetOf(indicatorId, params, reading)
    const lines = target.indicatorId ? Object.values(NOTE_LINES[target.indicatorId]!) : [VOLUME_NOTE_LINE]
    if (notes.some(({ kind, line }) => kind === 'point' && !lines.includes(line ?? ''))) {
      throw new ToolRefusal('invalid_arguments', `The "line" of a point there: ${lines.join(', ')}.`)
    }
    const written = notes.map(({ time, toTime, ...note }): AgentIndicatorNote =>
      withoutUndefined({
        ...note,
        id: reading.newShapeId(),
        timeMs: time === undefined ? undefined : Date.parse(time),
        toMs: toTime === undefined ? undefined : Date.parse(toTime),
      }),
    )
    if (!isValidIndicatorNoteEvidence({ kind: 'indicator_note', target, notes: written })) {
      throw new ToolRefusal('invalid_arguments', 'A note lacks a field of its kind, or has one too many.')
    }
    return proposeOp({ kind: 'indicator_note', target, notes: written }, where, reading)
  },
})

/** The page finds the panel again by its parameters, so it needs those of the indicator that the notes are about. */
function noteTargetOf(id: string, params: IndicatorParams | undefined, { request }: Reading): AgentNoteTarget {
  if (id === 'VOLUME') return { pane: 'volume' }
  const shown = findShownIndicator(id, request.indicators?.active ?? [])
  const indicatorId = shown?.id ?? id.toUpperCase()
  if (!Object.hasOwn(NOTE_LINES, indicatorId)) {
    throw new ToolRefusal('invalid_arguments', `Notes fit on ${Object.keys(NOTE_LINES).join(', ')} and VOLUME alone.`)
  }
  if (shown) return { pane: 'indicator', indicatorId, instanceId: shown.instanceId, params: shown.params }
  return { pane: 'indicator', indicatorId, params: indicatorParamsWith(getIndicatorMeta(indicatorId)!, params) }
}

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
    const [fromMs, toMs] = [Date.parse(from ?? ''), Date.parse(to ?? '')]
    if (op === 'set_timeframe') return proposeOp(timeframeOp(timeframe ?? '', where, reading), where, reading)
    if (Number.isNaN(fromMs)) throw new ToolRefusal('invalid_arguments', '"from" is missing.')
    if (op === 'scroll_to') return proposeOp({ kind: 'view', op, barMs: fromMs }, where, reading)
    if (!(toMs > fromMs)) throw new ToolRefusal('invalid_arguments', '"to" must be after "from".')
    return proposeOp({ kind: 'view', op, fromMs, toMs }, where, reading)
  },
})

function timeframeOp(timeframe: string, { chartId }: OnChart, reading: Reading): ChartOp {
  const { context, customTimeframes = [] } = reading.request
  const shown = targetOf(chartId, reading)?.interval ?? context?.interval
  if (timeframe === shown) throw new ToolRefusal('view_no_change', 'The chart has this timeframe already.')
  if (BUILTIN_TIMEFRAME_IDS.includes(timeframe)) return { kind: 'view', op: 'set_timeframe', interval: timeframe }
  if (!splitCustomTimeframe(timeframe) || !isBarInterval(sourceIntervalOf(timeframe))) {
    throw new ToolRefusal('unsupported_timeframe', 'There is no such timeframe.')
  }
  const label = customTimeframes.find(({ id }) => id === timeframe)?.label ?? timeframe.replace('custom_', '')
  return { kind: 'view', op: 'set_timeframe', interval: 'custom', customTimeframe: { id: timeframe, label } }
}

export function findListed(instrumentId: string, { markets }: Reading): Instrument {
  const instrument = markets.catalogue.find(instrumentId)
  if (!instrument) throw new ToolRefusal('unknown_instrument', 'Find the instrument first.')
  return instrument
}
