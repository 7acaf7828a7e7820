// What an answer can do to the indicators on the charts. What the page would refuse is refused here, with what would do, as
// long as the answer can still be another.
import { z } from 'zod'
import { defineTool, ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import {
  indicatorParamsArg,
  indicatorParamsIn,
  indicatorParamsWith,
  spokenIndicator,
} from '#local-services/operations/agent/tools/indicatorParams.ts'
import { countVolume } from '#local-services/operations/agent/wording/figures.ts'
import { SHARES_PER_LOT } from '#packages/core/instruments/volumeUnitOf.ts'
import { CLEAR_SCOPES, type IndicatorOp } from '#packages/core/agent/actions/ChartOp.ts'
import {
  fitsIndicatorLines,
  isValidIndicatorStyle,
  readIndicatorSource,
  readIndicatorTimeframes,
  styledLineCount,
} from '#packages/core/agent/actions/indicatorSettings.ts'
import type { AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import { isValidIndicatorNoteEvidence } from '#packages/core/analysis/agentNoteChecks.ts'
import type { AgentIndicatorNote, AgentNoteTarget } from '#packages/core/analysis/agentNotes.ts'
import { NOTE_LINES, VOLUME_NOTE_LINE } from '#packages/core/analysis/noteLines.ts'
import { getIndicatorMeta, INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { chartArgs, proposeOp, timeArg } from './chartTools.ts'

/**
 * Position in the array stands for the line, so null is needed to skip one: [null, 2] sets the
 * second line and leaves the first.
 */
const perLine = <Item extends z.ZodType>(item: Item) => z.array(item.nullable()).max(8).optional()

/**
 * One flat shape serves all four operations. Which fields go together can't be told from it and is
 * checked in checkIndicatorOp, after the indicator has been found.
 */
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

/**
 * The name is resolved to an indicator, its parameters are brought into the form that the
 * indicator takes, and the whole is checked before it becomes a proposal. Any step may refuse, and
 * then nothing is proposed.
 */
export const setChartIndicator = defineTool({
  purpose: 'Opens, closes or sets an indicator on the chart, or clears the indicators.',
  args: indicatorArgs,
  gives: undefined,
  hasOthersWords: false,
  run(args: z.output<typeof indicatorArgs>, reading) {
    const { quote, chartId, op, scope, ...settings } = args
    const where = { quote, chartId }
    // Clearing names no indicator, so it has to leave before the search below, which would refuse
    // an empty name.
    if (op === 'clear') return proposeOp({ kind: 'indicator_clear', scope: scope ?? 'indicators' }, where, reading)
    const { indicatorId: name = '' } = args
    // A name that the page itself lists is taken literally. Only another one is read as a spoken
    // name, which may carry parameters along with the type.
    const spoken = isListed(name, reading) ? undefined : spokenIndicator(name)
    const { id: indicatorId, type } = findIndicator(spoken?.type ?? name, op, reading)
    const meta = getIndicatorMeta(type)
    // Parameters given as an argument win over those in the name. For "close" the ones in the name
    // are dropped, since they would set nothing.
    const given = settings.params ?? (op === 'close' ? undefined : spoken?.params)
    // A script has no meta, so its parameters pass through as they are and checkIndicatorOp
    // refuses them if there are any.
    const params = meta && given ? indicatorParamsIn(meta, given) : given
    // The resolved fields come after the spread on purpose: they replace the name and the
    // parameters as the answer wrote them.
    const indicator = withoutUndefined({ ...settings, params, op, indicatorId })
    checkIndicatorOp(indicator, type)
    return proposeOp({ kind: 'indicator', indicator }, where, reading)
  },
})

/**
 * Types and instance ids count alike, in upper or lower case. Entries may lack an id, hence the ?.
 * below.
 */
function isListed(name: string, { request: { indicators } }: Reading): boolean {
  const { available = [], active = [] } = indicators ?? {}
  const ids = [...available.map(({ id }) => id), ...active.flatMap(({ id, instanceId }) => [id, instanceId])]
  return ids.some((id) => id?.toLowerCase() === name.toLowerCase())
}

interface FoundIndicator {
  /** As the page knows it. */
  id: string
  /**
   * What settings and lines are looked up by. It differs from the id when an indicator on the
   * chart was named by its instanceId: "rsi-1" gives the id "rsi-1" and the type "RSI".
   */
  type: string
}

/** Only what is on the chart can be closed or set. */
function findIndicator(id: string, op: 'open' | 'close' | 'configure', { request }: Reading): FoundIndicator {
  const { available = [], active = [] } = request.indicators ?? {}
  const isNamed = (entry: { id?: string | undefined }) => entry.id?.toLowerCase() === id.toLowerCase()
  // To open, the id is returned in the page's own spelling. Once the page lists what is available,
  // a built-in indicator that is missing from the list is refused too.
  if (op === 'open') {
    // A page that tells of no indicators has the built-in ones all the same.
    const known = available.find(isNamed)?.id ?? (available.length === 0 && INDICATOR_META_MAP.has(id) ? id : undefined)
    if (known) return { id: known, type: known }
    throw new ToolRefusal('unknown_indicator')
  }
  const shown = findShownIndicator(id, active)
  if (!shown) {
    // Other people may have named the scripts.
    const others = active.flatMap(({ id: type = '' }) => (INDICATOR_META_MAP.has(type) ? type : []))
    throw new ToolRefusal('unknown_indicator', `It is not on the chart. Shown there: ${others.join(', ') || 'none'}.`)
  }
  // An entry without a type falls back on its instanceId for both fields.
  const { instanceId, id: type = instanceId } = shown
  // If the answer used the type, findShownIndicator has made sure that it means one indicator, so
  // the type will do. Otherwise the instanceId has to be kept, as the type could mean several.
  return { id: isNamed(shown) ? type : instanceId, type }
}

type ShownIndicator = AgentIndicators['active'][number]

/** Finds it by its type, if the chart has only one of that, or by its own name. */
function findShownIndicator(id: string, active: readonly ShownIndicator[]): ShownIndicator | undefined {
  const isNamed = (name: string) => name.toLowerCase() === id.toLowerCase()
  const ofType = active.filter((entry) => isNamed(entry.id ?? ''))
  // Guessing among several could change the wrong one, so the refusal lists the instance ids with
  // their parameters, by which the answer can tell them apart.
  if (ofType.length > 1) {
    const ids = ofType.map(({ instanceId, params }) => `"${instanceId}" ${JSON.stringify(params)}`)
    throw new ToolRefusal('unknown_indicator', `The chart has several. Name one of them: ${ids.join(', ')}.`)
  }
  return ofType[0] ?? active.find(({ instanceId }) => isNamed(instanceId))
}

/**
 * Checks run from the general to the particular, and the first that fails throws. The early
 * returns for "close" and for scripts matter: what follows them needs the meta of a built-in
 * indicator.
 */
function checkIndicatorOp({ op, params = {}, style, visible, visibleTimeframes, source }: IndicatorOp, type: string) {
  const require = (isFine: boolean, problem: string) => {
    if (!isFine) throw new ToolRefusal('invalid_arguments', problem)
  }
  // An empty object counts as no parameters, so "configure" with {} and nothing else is refused
  // below.
  const hasParams = Object.keys(params).length > 0
  const hasLook = [style, visibleTimeframes, source].some((field) => field !== undefined)
  // Compared with undefined, because false is a real setting here: it hides the indicator.
  require(visible === undefined || op === 'configure', '"visible" is for "configure" alone.')
  if (op === 'close') return require(!hasLook, '"close" takes no settings.')
  require(op === 'open' || hasParams || hasLook || visible !== undefined, 'There is nothing to set.')

  const meta = getIndicatorMeta(type)
  // "visible" is left out of this test, which is what lets a script still be shown and hidden.
  if (!meta) return require(!hasParams && !hasLook, 'A script can only be opened, closed, shown and hidden.')
  // The result is dropped. The call can matter only through what it throws about the parameters.
  indicatorParamsWith(meta, params)
  if (style) {
    const lineCount = styledLineCount(type)
    require(isValidIndicatorStyle(style), 'The style sets nothing.')
    require(fitsIndicatorLines(type, style), `Only ${lineCount} lines of ${type} have a width and can be hidden.`)
  }
  require(!visibleTimeframes || !!readIndicatorTimeframes(visibleTimeframes), 'There is no such timeframe.')
  const input = source === undefined ? undefined : readIndicatorSource(type, source)
  // An input is either a price or another indicator, and the latter must be a built-in one. A
  // script can't feed an indicator.
  const isKnownInput = input && ('price' in input || INDICATOR_META_MAP.has(input.indicatorType))
  require(source === undefined || !!isKnownInput, `${type} can't be computed from "${source}".`)
}

/**
 * All four kinds of note share this shape, with most fields optional. Whether a note has just the
 * fields of its kind is checked later, on the finished notes.
 */
const noteArgs = z.object({
  ...chartArgs,
  indicatorId: z
    .string()
    .max(96)
    .describe(`"VOLUME", or an indicator: ${Object.keys(NOTE_LINES).join(', ')}, or the instanceId of such a one.`),
  notes: z
    .array(
      z.object({
        kind: z.enum(['point', 'hline', 'zone', 'span']),
        tone: z.enum(['bullish', 'bearish', 'neutral']).optional(),
        text: z.string().max(24).optional(),
        time: timeArg.optional(),
        toTime: timeArg.optional(),
        value: z.number().optional().describe('The volume of a mainland share is in lots.'),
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
  run({ indicatorId, notes, ...where }: z.output<typeof noteArgs>, reading) {
    // This refuses indicators without a panel or without lines for notes, so the lookup in
    // NOTE_LINES below is sure to find an entry.
    const target = noteTargetOf(indicatorId, reading)
    const lines = target.indicatorId ? Object.values(NOTE_LINES[target.indicatorId]!) : [VOLUME_NOTE_LINE]
    // Only a point sits on a line. A point that names none is looked up as '' and refused along
    // with unknown names, and the refusal lists the right ones.
    if (notes.some(({ kind, line }) => kind === 'point' && !lines.includes(line ?? ''))) {
      throw new ToolRefusal('invalid_arguments', `The "line" of a point there: ${lines.join(', ')}.`)
    }
    const scale = target.pane === 'volume' ? sharesPerCount(where.chartId, reading) : 1
    // Values and times must stay undefined where they are missing. Multiplied or parsed, they
    // would become NaN, which is not undefined and so would remain as a field. If a lot is 100
    // shares, a note at 500 lots is written at 50000.
    const written = notes.map(({ time, toTime, value, toValue, ...note }): AgentIndicatorNote =>
      withoutUndefined({
        ...note,
        value: value === undefined ? undefined : value * scale,
        toValue: toValue === undefined ? undefined : toValue * scale,
        id: reading.newShapeId(),
        timeMs: time === undefined ? undefined : Date.parse(time),
        toMs: toTime === undefined ? undefined : Date.parse(toTime),
      }),
    )
    // The check needs the final form, with times in milliseconds and volumes in drawn units, so it
    // can't come before the conversion.
    if (!isValidIndicatorNoteEvidence({ kind: 'indicator_note', target, notes: written })) {
      throw new ToolRefusal('invalid_arguments', 'A note lacks a field of its kind, or has one too many.')
    }
    return proposeOp({ kind: 'indicator_note', target, notes: written }, where, reading)
  },
})

/** The volume bars of a mainland share are read in lots, and drawn from shares. */
function sharesPerCount(chartId: string | undefined, { request, markets }: Reading): number {
  // Without a matching pane, the chart that the question is about decides. If that is missing too,
  // or its instrument is unknown, values are left unscaled.
  const pane = request.layout?.panes.find((other) => other.chartId === chartId) ?? request.context
  const instrument = pane && markets.catalogue.find(pane.instrumentId)
  // The count of 1 is a dummy: the call is made for the unit alone.
  return instrument && countVolume(instrument, 1).unit === 'mainlandShares' ? SHARES_PER_LOT : 1
}

/** The page finds the panel again by its parameters, so it needs those of the indicator that the notes are about. */
function noteTargetOf(id: string, reading: Reading): AgentNoteTarget {
  const { indicators } = reading.request
  // Volume is no indicator and has no parameters, so it skips the search and the panel check.
  if (id === 'VOLUME') return { pane: 'volume' }
  const shown = findShownIndicator(id, indicators?.active ?? [])
  // For an indicator that is not on the chart yet, the name itself serves as the type, in
  // capitals, so "rsi" finds RSI.
  const { instanceId, id: indicatorId = id.toUpperCase() } = shown ?? {}
  if (!Object.hasOwn(NOTE_LINES, indicatorId)) {
    throw new ToolRefusal('invalid_arguments', `Notes fit on ${Object.keys(NOTE_LINES).join(', ')} and VOLUME alone.`)
  }
  // The answer may open or set the indicator before it writes on it.
  const change = reading
    .proposals()
    .flatMap(({ payload }) => payload.chartOps ?? [])
    .flatMap((op) => (op.kind === 'indicator' && op.indicator.op !== 'close' ? [op.indicator] : []))
    .findLast((op) => op.indicatorId === indicatorId || op.indicatorId === instanceId)
  // An indicator that is hidden or drawn on the main chart has no panel of its own. One that is
  // not shown gets the benefit of the doubt only when the page sent no list of indicators at all.
  const hasPanel = shown ? shown.visible !== false && shown.panel !== 'main' : !indicators
  if (!change && !hasPanel) throw new ToolRefusal('unknown_indicator', 'It has no panel on the chart. Open it first.')
  // Later spreads win: defaults, then what the chart shows, then what this answer changes. An RSI
  // shown with a period of 9 and set to 21 in this answer is noted with 21.
  const params = { ...getIndicatorMeta(indicatorId)!.defaultParams, ...shown?.params, ...change?.params }
  return withoutUndefined<AgentNoteTarget>({ pane: 'indicator', indicatorId, instanceId, params })
}
