// "Take that back", "make it red" and "remove it": requests about what the agent has just done, or about what was just named.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { holdsAny, withoutWords } from '#local-services/operations/agent/answerer/words.ts'
import type { ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import type { EarlierAction } from '#local-services/operations/agent/tools/AgentTool.ts'
import { ABOUT_LAST, NAME_EACH, WHICH_DRAWING } from '#local-services/operations/agent/wording/refusals.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { ADD, GO, HIDES, OTHERS, SET, takesAway, visibilityAskedIn } from './verbs.ts'
import type { ClauseRequest, RequestHandler } from './ClauseRequest.ts'
import { findDrawingType, linePricesIn, lineAt, namesStandingLine } from './drawingsInRequest.ts'
import { indicatorsNamedIn, linesNamedIn, shownIndicatorsIn, shownNames, styleIn } from './indicatorsInRequest.ts'
import { looksIn, withoutLooks } from './looks.ts'
import { withPricesInDigits } from '#local-services/operations/agent/answerer/spokenPrices.ts'

const SEVERAL = /\b(?:them|those|these)\b|们|都/i

/** What may stand beside a color, a number or "hide" when nothing is named. */
const AROUND_DETAIL =
  /参数|周期|週期|颜色|[它把再吧成为為点要的粗细細]|\b(?:it|that|them|this|period|length|color|colour|line|to|into|a|an|the|now|please|in|again)\b|期间|期間|色|それ|これ|く?して|[をはにで]|기간|(?:해 ?)?(?:줘요?|주세요)|[日天]的?|\bdays?\b|일|색|그거|이거|[을를로]|으로/gi

/**
 * What a text asks for that names nothing but a detail, such as "make it 9" or "换成红色", after an indicator was added or
 * changed.
 */
export function detailOfLast(answering: Answering, text: string): ClauseKind | undefined {
  const rest = withoutWords(withoutLooks(text).replace(HIDES, ' '), SET, GO, ADD).replaceAll(AROUND_DETAIL, ' ')
  const sort = lastDrawings(answering).length > 0 ? 'draw' : 'indicator'
  if (/\p{L}/u.test(rest) || (sort === 'indicator' && lastIndicators(answering).length === 0)) return undefined
  if (looksIn(text).length > 0 || /\d/.test(text)) return `${sort}.change`
  return visibilityAskedIn(text) === undefined ? undefined : `${sort}.hide`
}

/** The user's drawings that this answer has just changed: "Move the line to 2080. Make it red." */
export function lastDrawings({ proposals }: Answering): string[] {
  return proposals.at(-1)?.payload.userDrawingEdit?.ops?.map(({ drawingId }) => drawingId) ?? []
}

/**
 * Takes back what the agent has done last. "I don't need RSI. Remove it." means the indicator that stands in the words
 * before, whose ids are `spokenOf`.
 */
export async function takeBack(
  answering: Answering,
  { text, quote, before, change }: ClauseRequest,
  { spokenOf = [], isMeant }: { spokenOf?: readonly string[]; isMeant?: (action: AgentAction) => boolean } = {},
): Promise<void> {
  if (spokenOf.length > 1 && !SEVERAL.test(text)) return answering.say(ABOUT_LAST.which)
  if (spokenOf.length > 0) return closeIndicators(answering, quote, spokenOf)
  if (findDrawingType(before)) return answering.say(WHICH_DRAWING)
  const last = lastChange(answering, isMeant)
  // "Delete everything" takes nothing back.
  if (!last) return answering.say(holdsAny(text, OTHERS) && takesAway(text) ? NAME_EACH : ABOUT_LAST.nothing)
  if (last.action.state === 'pending') return answering.say(ABOUT_LAST.waits)
  const line = change === 'remove' ? lastLine(answering) : undefined
  const steps = line
    ? [() => answering.use('erase_chart_drawings', { quote, ids: [line.id] })]
    : reverse(answering, quote, last)
  if (!steps) return answering.say(ABOUT_LAST[placeOfUndo(last.action)])
  for (const step of steps) await step()
}

export async function closeIndicators(answering: Answering, quote: string, ids: readonly string[]): Promise<void> {
  for (const indicatorId of ids) await answering.use('set_chart_indicator', { quote, op: 'close', indicatorId })
}

/** Where the user can take back what the agent can't. */
function placeOfUndo({ type, undoable, scriptManage, scriptSave }: AgentAction): 'onCard' | 'onChart' | 'stays' {
  if (type === 'user_drawing_edit') return 'onChart'
  const isFinal =
    undoable === false ||
    ['support_ticket', 'pine_run', 'script_run'].includes(type) ||
    (scriptManage !== undefined && scriptManage.op !== 'rename') ||
    (scriptSave !== undefined && scriptSave.mode !== 'create')
  return isFinal ? 'stays' : 'onCard'
}

/** What was declined, has failed or is undone already is no change. */
export function lastChange(
  { reading }: Answering,
  isMeant: (action: AgentAction) => boolean = () => true,
): EarlierAction | undefined {
  return reading.earlierActions().findLast(({ action }) => {
    return (action.state === 'applied' || action.state === 'pending') && isMeant(action)
  })
}

export function wasAlertLast(answering: Answering): boolean {
  return lastChange(answering)?.action.alertProposal !== undefined
}

/** The only line that the last change has drawn, if it is still there. */
export function lastLine(answering: Answering): { id: string; price: number } | undefined {
  const { state, chartOps = [], chartOpResults = [] } = lastChange(answering)?.action ?? {}
  const [line, ...others] = chartOps.flatMap((op) => (op.kind === 'draw' ? op.shapes : []))
  // A line that was moved is erased and drawn anew.
  const isAlone =
    state === 'applied' && others.length === 0 && chartOps.every(({ kind }) => /^(?:draw|erase)$/.test(kind))
  const [id] = chartOpResults.flatMap(({ index, status, objectIds }) => {
    return status === 'applied' && chartOps[index]?.kind === 'draw' ? objectIds : []
  })
  return isAlone && id && line?.type === 'horizontalLine' ? { id, price: line.points[0]!.price } : undefined
}

type Step = () => Promise<unknown>

/** Undefined when the page alone knows what was there before. */
function reverse(answering: Answering, quote: string, { action, interval }: EarlierAction): Step[] | undefined {
  const { chartOps, chartOpResults = [], symbolSwitch, watchlistChange, objectIds = [] } = action
  if (symbolSwitch) {
    const { chartId, fromInstrumentId: instrumentId } = symbolSwitch
    return instrumentId ? [() => answering.use('switch_chart_symbol', { quote, chartId, instrumentId })] : undefined
  }
  if (watchlistChange?.op === 'add') {
    const instrumentIds = watchlistChange.items.map((item) => item.instrumentId)
    return [() => answering.use('change_watchlist', { quote, op: 'remove', instrumentIds })]
  }
  if (action.type === 'create_price_alert' && objectIds.length > 0) {
    return [() => answering.use('manage_alert', { quote, op: 'delete', alertIds: objectIds })]
  }
  const chartId = action.chartTarget?.chartId
  const done = chartOpResults.filter(({ status }) => status === 'applied')
  const steps = done.map(({ index, objectIds: ids }): Step | undefined => {
    const op = chartOps?.[index]
    if (op?.kind === 'draw') return () => answering.use('erase_chart_drawings', { quote, chartId, ids })
    if (op?.kind === 'indicator' && op.indicator.op === 'open') {
      // One that was there before has no layer in its name, and belongs to the user.
      const added = ids.find((id) => id.includes('#'))
      const indicatorId = added && plainName(added, answering)
      return indicatorId
        ? () => answering.use('set_chart_indicator', { quote, chartId, op: 'close', indicatorId })
        : undefined
    }
    const isTimeframe = op?.kind === 'view' && op.op === 'set_timeframe' && interval !== undefined
    return isTimeframe
      ? () => answering.use('set_chart_view', { quote, chartId, op: 'set_timeframe', timeframe: interval })
      : undefined
  })
  return steps.length > 0 && steps.every((step) => step !== undefined) ? steps.toReversed() : undefined
}

/** "The line" may also be that of an indicator, and several drawings are never meant by it. */
const NAMES_DRAWINGS =
  /\b(?:drawings?|lines|marks|my|all)\b|[画绘]|我的|所有|全部|都|[标標][记記注]|描画|すべて|드로잉|모든|전부|모두/i

/** Gives an indicator, some of its lines or drawings another color, width or stroke. Returns false when the text names none. */
export const restyle: RequestHandler = async (answering, { text, quote, before, details, spared }) => {
  const { request } = answering.reading
  const look = details.takeLook()
  if (Object.keys(look).length === 0) return false
  const { indicators } = request
  const isNamed = indicatorsNamedIn(text, indicators).length > 0
  const shown = shownIndicatorsIn(text, indicators)
  const indicatorIds = isNamed ? shown : lastIndicators(answering)
  const named = findDrawingType(withoutLooks(text))
  const type = named ?? (namesStandingLine(text) ? '' : undefined)
  const ids = lastDrawings(answering)
  if (!isNamed && type === undefined && ids.length > 0) {
    await answering.use('edit_member_drawings', { quote, op: 'update', ids, patch: look })
    return
  }
  if (!isNamed && type !== undefined && request.userDrawings) {
    const [price, ...others] = linePricesIn(withPricesInDigits(text))
    const line = price === undefined || others.length > 0 ? undefined : lineAt(answering, price)
    const isOneOfMany = type === '' && !NAMES_DRAWINGS.test(text) && request.userDrawings.drawings.length > 1
    if (price === undefined ? isOneOfMany : !line) return answering.say(WHICH_DRAWING)
    const which = line ? { ids: [line.id] } : type ? { type } : { all: true }
    await answering.use('edit_member_drawings', { quote, op: 'update', ...which, patch: look })
    return
  }
  if (indicatorIds.length === 0) return answering.say(ABOUT_LAST.noColor)
  // "把红色那条均线换成橙色", "5日线白色 10日线黄色"
  if (looksIn(text).filter(({ look: { color } }) => color).length > 1) return answering.say(ABOUT_LAST.which)
  for (const indicatorId of indicatorIds) {
    // "Add a 200-day average, and make it purple" leaves the other averages as they are.
    const areSame = !isNamed && !/\d/.test(withoutLooks(text)) && linesNamedIn(before, indicatorId, indicators)?.length
    const kept = spared.averages.find((average) => average.indicatorId === indicatorId)?.params.periods
    const style = styleIn(areSame ? before : text, look, indicatorId, indicators, kept)
    if (!style) return answering.say(ABOUT_LAST.which)
    await answering.use('set_chart_indicator', { quote, op: 'configure', indicatorId, style })
  }
}

/** The card of the change shows the name, so one that leaves no doubt is enough. */
function plainName(instanceId: string, { reading }: Answering): string {
  const [type = instanceId] = instanceId.split(/[.#]/)
  return shownNames(reading.request.indicators, ({ id }) => id === type).includes(type) ? type : instanceId
}

/** Those that the last change has opened or set, in this answer or in an earlier one. */
export function lastIndicators(answering: Answering): string[] {
  const proposed = answering.proposals.flatMap(({ payload }) => payload.chartOps ?? []).at(-1)
  if (proposed) return proposed.kind === 'indicator' ? [proposed.indicator.indicatorId] : []
  const { state, chartOps = [], chartOpResults = [] } = lastChange(answering)?.action ?? {}
  // Until the page has reported, it goes by its type.
  if (state === 'pending') return chartOps.flatMap((op) => (op.kind === 'indicator' ? op.indicator.indicatorId : []))
  return chartOpResults.flatMap(({ index, status, objectIds }) => {
    return status === 'applied' && chartOps[index]?.kind === 'indicator'
      ? objectIds.map((id) => plainName(id, answering))
      : []
  })
}
