// What an answer can do to the workspace around its chart. The page carries it out.
import { z } from 'zod'
import { gridOf } from '#local-services/operations/agent/actions/workspaceAfter.ts'
import { defineTool, ToolRefusal, type EarlierAction } from '#local-services/operations/agent/tools/AgentTool.ts'
import { settingsIn } from '#local-services/operations/agent/tools/plainValues.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import type { DrawingPatch, UserDrawingEdit, UserDrawingOp } from '#packages/core/agent/actions/AgentAction.ts'
import { turnIdOfShape } from '#packages/core/agent/actions/agentLayer.ts'
import { CHART_GRIDS, MAX_REPLAY_STEPS, type ChartOp, type ReplayOp } from '#packages/core/agent/actions/ChartOp.ts'
import { describeChartParams, isValidChartParams } from '#packages/core/agent/actions/chartParams.ts'
import { CHART_TYPES } from '#packages/core/chart/ChartSettings.ts'
import { MAGNET_MODES } from '#packages/core/drawings/DrawingRecord.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { chartArgs, findListed, lookArgs, proposeOp, quoteArg, timeArg } from './chartTools.ts'

const NO_CHANGE = 'It is so already.'
/** No more drawings travel with a question. */
const MAX_NAMED_DRAWINGS = 60

/**
 * The value of "what" picks the branch, so each case in run sees the fields of its own branch and
 * no others.
 */
const workspaceArgs = z.object({
  quote: quoteArg,
  change: z.discriminatedUnion('what', [
    z.object({ what: z.literal('grid'), grid: z.enum(CHART_GRIDS).describe('Rows and columns of charts.') }),
    z.object({ what: z.literal('chart_type'), chartType: z.enum(CHART_TYPES) }),
    z.object({ what: z.literal('scale'), scale: z.enum(['linear', 'log', 'percent']) }),
    z.object({ what: z.literal('volume'), shown: z.boolean() }),
    z.object({ what: z.literal('switches'), switches: z.record(z.string(), z.boolean()) }),
    z.object({
      what: z.literal('settings'),
      settings: z
        .record(z.string(), z.union([z.number(), z.string(), z.boolean()]))
        .describe(`Of all charts. ${describeChartParams()}.`),
    }),
    z.object({ what: z.literal('magnet'), magnet: z.enum(MAGNET_MODES) }),
    z.object({ what: z.literal('panel'), panel: z.string().max(60) }),
  ]),
})

/**
 * Each call makes one change. Most cases compare the wish with the state that came with the
 * question, and refuse what is so already.
 */
export const setWorkspace = defineTool({
  purpose: 'Changes how many charts there are and how they are drawn, or opens a panel beside them.',
  args: workspaceArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ quote, change }: z.output<typeof workspaceArgs>, reading) {
    const { chartDisplay } = reading.request
    // Callers pass whether the wish is fulfilled already. Switches, settings and panels leave that
    // out, so repeating one of them is proposed again.
    const propose = (op: ChartOp, isSet = false) => {
      if (isSet) throw new ToolRefusal('view_no_change', NO_CHANGE)
      return proposeOp(op, { quote }, reading)
    }
    switch (change.what) {
      case 'grid':
        return propose({ kind: 'layout', layout: change.grid }, change.grid === gridOf(reading.request))
      case 'chart_type': {
        const { chartType } = change
        // If the question came without chartDisplay, the comparison is with undefined and the
        // change is proposed. The scale, the volume and the magnet work the same way.
        return propose({ kind: 'display', op: 'set_chart_type', chartType }, chartType === chartDisplay?.chartType)
      }
      case 'scale':
        return propose({ kind: 'display', op: 'set_scale', scale: change.scale }, change.scale === chartDisplay?.scale)
      case 'volume': {
        const { shown: volumePane } = change
        return propose({ kind: 'display', op: 'set_volume_pane', volumePane }, volumePane === chartDisplay?.volumePane)
      }
      case 'magnet':
        return propose(
          { kind: 'display', op: 'set_magnet', magnet: change.magnet },
          change.magnet === chartDisplay?.magnet,
        )
      case 'switches': {
        const known = chartDisplay?.switches ?? {}
        const named = Object.keys(change.switches)
        // Own properties alone count, so a name like "toString" is not taken for a switch. Without
        // chartDisplay there are no known switches, and any name is refused.
        const unknown = named.find((name) => !Object.hasOwn(known, name))
        if (unknown !== undefined) {
          throw new ToolRefusal('invalid_arguments', `There is no "${unknown}", only ${Object.keys(known).join(', ')}.`)
        }
        // An empty record names nothing unknown and passes the check above, so it needs a check of
        // its own.
        if (named.length === 0) throw new ToolRefusal('invalid_arguments', 'The switches set nothing.')
        return propose({ kind: 'display', op: 'set_display', display: change.switches })
      }
      case 'settings': {
        // The converted settings are checked as a whole before they are proposed. The refusal
        // describes the valid ones, so that the call can be made again with better values.
        const chartParams = settingsIn(change.settings, isValidChartParams)
        if (!isValidChartParams(chartParams)) {
          throw new ToolRefusal('invalid_arguments', `The settings: ${describeChartParams()}.`)
        }
        return propose({ kind: 'display', op: 'set_chart_params', chartParams })
      }
      case 'panel': {
        // The panels on offer come with the question. When none came, every panel is refused.
        const { panels = [] } = chartDisplay ?? {}
        if (!panels.includes(change.panel)) {
          throw new ToolRefusal('panel_unavailable', `There is no such panel, only ${panels.join(', ')}.`)
        }
        // Order flow is ruled out for an index alone. A chart whose instrument the catalogue does
        // not know passes.
        const shown = reading.markets.catalogue.find(reading.request.context?.instrumentId ?? '')
        if (change.panel === 'orderflow' && shown?.type === 'index') {
          throw new ToolRefusal('no_order_flow', 'An index has no order flow.')
        }
        return propose({ kind: 'panel', panel: change.panel })
      }
    }
  },
})

const replayArgs = z.object({
  ...chartArgs,
  op: z.enum(['start', 'play', 'pause', 'set_speed', 'step', 'exit']),
  from: timeArg.optional().describe('For "start": the bar to begin at.'),
  speed: z.number().min(0.5).max(10).optional(),
  steps: z.int().min(1).max(MAX_REPLAY_STEPS).optional(),
})

/**
 * All ops share one set of optional fields, and run passes on those that belong to the op.
 */
export const controlReplay = defineTool({
  purpose: 'Replays the chart from an earlier bar on, or steers the replay that runs.',
  args: replayArgs,
  gives: undefined,
  hasOthersWords: false,
  // The rest holds the arguments that say which chart is meant and what was quoted, and proposeOp
  // takes it as it is.
  run({ op, from, speed, steps, ...where }: z.output<typeof replayArgs>, reading) {
    const { replay } = reading.request
    // Starting is the one op that needs no running replay.
    if (op !== 'start' && !replay) throw new ToolRefusal('replay_not_active', 'No replay is running.')
    // A value that does not fit the op is dropped, such as a speed that comes with "step". A step
    // without a number moves by 1. A start without a time has no barMs.
    const given = withoutUndefined({
      kind: 'replay',
      op,
      barMs: op === 'start' && from ? Date.parse(from) : undefined,
      speed: op === 'play' || op === 'set_speed' ? speed : undefined,
      steps: op === 'step' ? (steps ?? 1) : undefined,
    })
    // The object is put together from conditional fields, so the compiler cannot tell which
    // variant of the union it is. The conditions above have to keep to the shape of ReplayOp.
    return proposeOp(given as ReplayOp, where, reading)
  },
})

const templateArgs = z.object({ ...chartArgs, templateId: z.string().max(60) })

export const applyIndicatorTemplate = defineTool({
  purpose: "Replaces the chart's indicators by one of the user's saved templates.",
  args: templateArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ templateId, ...where }: z.output<typeof templateArgs>, reading) {
    // The lookup ends in undefined if the question brought no indicators, no templates or none
    // with this id, and one refusal covers all three.
    const template = reading.request.indicators?.templates?.find(({ id }) => id === templateId)
    if (!template) throw new ToolRefusal('unknown_template', 'The user has no such template.')
    // The name goes along with the id, taken from the stored template.
    return proposeOp({ kind: 'template', templateId, templateName: template.name }, where, reading)
  },
})

const switchArgs = z.object({ ...chartArgs, instrumentId: z.string().max(191) })

/**
 * Works on the chart of the question or on another pane of the layout.
 */
export const switchChartSymbol = defineTool({
  purpose: 'Shows another instrument on the chart.',
  args: switchArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ quote, chartId, instrumentId }: z.output<typeof switchArgs>, reading) {
    const { context, layout } = reading.request
    const pane = layout?.panes.find((other) => other.chartId === chartId)
    // Without a chartId, or with that of the question's chart, the context is used, even if the
    // layout lists the same chart. Any other id has to match a pane.
    const chart = chartId === undefined || chartId === context?.chartId ? context : pane
    if (!chart) throw new ToolRefusal('chart_unavailable', 'There is no such chart.')
    const instrument = findListed(instrumentId, reading)
    if (chart.instrumentId === instrumentId) throw new ToolRefusal('view_no_change', 'The chart shows it already.')
    // A pane may have no instrument yet. The field for the old one is then left out, not sent
    // empty.
    const symbolSwitch = {
      chartId: chart.chartId,
      ...(chart.instrumentId && { fromInstrumentId: chart.instrumentId }),
      toInstrumentId: instrumentId,
      displaySymbol: instrument.displaySymbol,
      name: nameIn(instrument, reading.language),
    }
    return { data: { proposed: symbolSwitch }, proposal: { type: 'switch_symbol', payload: { symbolSwitch }, quote } }
  },
})

/**
 * Every field is optional through the closing partial call, so a patch names just what is to
 * change. An empty patch passes here and is refused for an update in run.
 */
const patchArg = z
  .object({
    ...lookArgs,
    fillColor: z.string().regex(/^#[\da-f]{6}$/i),
    fillOpacity: z.number().min(0).max(1),
    extendLeft: z.boolean(),
    extendRight: z.boolean(),
    fontSize: z.number().min(8).max(48),
    text: z.string().max(200),
    price: z.number(),
    visible: z.boolean(),
    locked: z.boolean(),
  })
  .partial()

/**
 * The ids, the type and "all" are three ways to name drawings, and the schema accepts them
 * together. In run, ids win over "all", and "all" wins over the type.
 */
const editArgs = z.object({
  quote: quoteArg,
  op: z.enum(['remove', 'update']),
  ids: z.array(z.string()).min(1).max(MAX_NAMED_DRAWINGS).optional().describe('The drawings to change.'),
  type: z.string().max(40).optional().describe('In place of ids: all drawings of this type, such as "trendLine".'),
  all: z.boolean().optional().describe('In place of ids: all drawings of the user on this chart.'),
  except: z
    .array(z.string().max(40))
    .max(40)
    .optional()
    .describe('Beside all: types of drawings that stay as they are.'),
  patch: patchArg.optional().describe('For "update".'),
})

/**
 * Takes the place of the plain refusal when the drawing that was meant probably came from an
 * answer. It names the tools that can do the work.
 */
const SHAPE_OF_ANSWER =
  'The user has no such drawing: this shape belongs to an earlier answer. Erase it with erase_chart_drawings and draw it anew with draw_on_chart. Nobody can choose its color, which follows from its tone.'

/**
 * An earlier action without chart operations counts as one that drew nothing.
 */
function hasDrawn({ action: { chartOps = [] } }: EarlierAction): boolean {
  return chartOps.some(({ kind }) => kind === 'draw')
}

/**
 * Ends in one of two forms: a list of single operations when the drawings can be named one by one,
 * or a bulk rule that the page applies to drawings which did not travel.
 */
export const editMemberDrawings = defineTool({
  purpose: "Changes or removes drawings that the user has made on the question's chart. The user confirms it first.",
  args: editArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ quote, op, ids, type, all, except = [], patch }: z.output<typeof editArgs>, reading) {
    const { context, userDrawings } = reading.request
    // With ids, one that belongs to an answer's shape is enough. Without them, it is enough that
    // an earlier answer drew something. This decides the wording of a refusal and not which
    // drawings are meant.
    const isYours = ids ? ids.some((id) => turnIdOfShape(id) !== undefined) : reading.earlierActions().some(hasDrawn)
    const otherwise = isYours ? SHAPE_OF_ANSWER : undefined
    if (!context || !userDrawings) {
      throw new ToolRefusal('drawing_missing', otherwise ?? 'The question came without drawings.')
    }
    // A removal needs no patch, and one that comes with it is dropped below.
    if (op === 'update' && Object.keys(patch ?? {}).length === 0) {
      throw new ToolRefusal('invalid_arguments', 'The patch changes nothing.')
    }
    const { chartId, instrumentId } = context
    // This part is the same for every drawing, so both forms of the edit spread it in.
    const change = withoutUndefined<{ op: typeof op; patch?: DrawingPatch }>({
      op,
      patch: op === 'update' && patch ? withoutUndefined<DrawingPatch>(patch) : undefined,
    })
    const { drawings, total } = userDrawings
    // The exceptions apply to "all" alone. With ids or a type they have no effect.
    const isMeant = ({ id, type: own }: (typeof drawings)[number]) =>
      ids ? ids.includes(id) : all ? !except.includes(own) : own === type
    const meant = drawings.filter(isMeant)
    // Only those that travelled with the question can be named one by one. Of the others, the page knows the types.
    const isAllKnown = drawings.length === total
    // With 60 of 90 drawings here, a type that none of the 60 has may still occur among the other
    // 30, so the call goes on. Ids that match nothing are refused in any case.
    if (meant.length === 0 && (ids || isAllKnown)) {
      throw new ToolRefusal('drawing_missing', otherwise ?? 'There is no such drawing.')
    }
    // Points at 10 and 12 give two different prices and count as sloped. Points at 10 and 10 give
    // one and do not.
    const isSloped = ({ points }: (typeof drawings)[number]) => new Set(points.map(({ price }) => price)).size > 1
    // The refusal needs every drawing that was found to be sloped, so one level line among them
    // lets the price through. With no drawing found, there is nothing to judge by.
    if (change.patch?.price !== undefined && meant.length > 0 && meant.every(isSloped)) {
      throw new ToolRefusal('invalid_arguments', 'Its points have different prices, and one price would flatten it.')
    }
    const edit: UserDrawingEdit = { chartId, instrumentId }
    if (ids || isAllKnown) {
      // Each operation carries the revision and the type that the drawing had when the question
      // was asked.
      edit.ops = meant.map((drawing): UserDrawingOp => ({
        ...change,
        drawingId: drawing.id,
        rev: drawing.rev,
        type: drawing.type,
      }))
    } else {
      // For "all", drawings that did not travel are counted in full, since their types are unknown
      // here. With 60 of 90 present and 10 of those excepted, the count is 90 - 60 + 50 = 80,
      // which is too high if some of the other 30 are excepted too. For a type, the count covers
      // the matches among the 60, so there may be more.
      edit.bulk = {
        ...change,
        scope: all ? 'all' : 'type',
        ...(type && { drawingType: type }),
        ...(all && except.length > 0 && { exceptTypes: except }),
        count: all ? total - drawings.length + meant.length : meant.length,
      }
    }
    return {
      data: { proposed: edit },
      proposal: { type: 'user_drawing_edit', payload: { userDrawingEdit: edit }, quote },
    }
  },
})
