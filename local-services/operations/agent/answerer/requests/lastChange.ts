// "Take that back" and "remove it": requests about what the agent has just done.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { numberOf } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { holdsAny, withoutWords } from '#local-services/operations/agent/answerer/words.ts'
import type { EarlierAction } from '#local-services/operations/agent/tools/AgentTool.ts'
import { ABOUT_LAST, NAME_EACH, WHICH_DRAWING } from '#local-services/operations/agent/wording/refusals.ts'
import type { AgentAction, UserDrawingEdit } from '#packages/core/agent/actions/AgentAction.ts'
import { changesIn, OTHERS, REMOVE, saysOnly, SET } from './verbs.ts'
import type { ClauseRequest } from './ClauseRequest.ts'
import { findDrawingType } from './drawingsInRequest.ts'
import { linesNamedIn, periodsShown, shownNames } from './indicatorsInRequest.ts'
import { withIndicatorNames } from '#local-services/operations/agent/answerer/spokenIndicatorNames.ts'

export const SEVERAL = /\b(?:them|those|these|both)\b|们|都|[これそ]れら|것들/gi

/** As `edit_member_drawings` takes them. Those that didn't travel with the question are known by their type alone. */
const drawingsOf = ({ ops, bulk }: UserDrawingEdit) => {
  const { drawingType: type, exceptTypes: except } = bulk ?? {}
  return { ids: ops?.map(({ drawingId }) => drawingId), type, all: bulk && !type, except }
}

/**
 * The user's drawings that the last change was about: "Hide my lines", "show them again". "Remove everything" and "hide the
 * others" mean none of them.
 */
export function lastDrawings(answering: Answering, text: string): ReturnType<typeof drawingsOf> | undefined {
  if (holdsAny(text, OTHERS) && !holdsAny(text, SEVERAL)) return undefined
  const last = lastChange(answering)?.action
  const { userDrawingEdit: edit } = answering.proposals.at(-1)?.payload ?? (last?.state === 'applied' ? last : {})
  return edit && (edit.bulk ?? edit.ops?.[0])?.op === 'update' ? drawingsOf(edit) : undefined
}

/** Takes back what the agent has done last, or several changes. */
export async function takeBack(
  answering: Answering,
  { before, change }: ClauseRequest,
  changes = changesBefore(answering).slice(-1),
): Promise<void> {
  if (findDrawingType(before)) return answering.say(WHICH_DRAWING)
  const isRemoval = change === 'remove'
  const added = lastAdded(answering, answering.quote)
  const last = changes.at(-1)
  if (!last) return answering.say(isRemoval ? NAME_EACH : ABOUT_LAST.nothing)
  // "Remove everything" after "hide my lines" doesn't want these back.
  if (isRemoval && last.action.userDrawingEdit) return answering.say(NAME_EACH)
  if (last.action.state === 'pending' && added.length === 0) return answering.say(ABOUT_LAST.waits)
  const parts = changes.toReversed().flatMap((one) => partsOf(answering, one))
  // What a change has added can go, whatever else it has done.
  const ofLast = parts.filter(({ adds }) => adds && isRemoval)
  const undone = [added, ofLast, parts].find((some) => some.length > 0) ?? []
  // An average needs no removal when the indicator goes that it was added to.
  const isPartOfNext = ({ indicatorId }: Part, place: number) =>
    indicatorId !== undefined && undone.slice(place + 1).some((part) => part.closes === indicatorId)
  const steps = undone.filter((part, place) => !isPartOfNext(part, place)).map(({ reverse }) => reverse)
  if (steps.length === 0 || steps.includes(undefined)) return answering.say(ABOUT_LAST[placeOfUndo(last.action)])
  for (const step of steps) await step?.()
}

/** With `lines`, only these averages go. */
export async function closeIndicator(answering: Answering, indicatorId: string, lines?: readonly number[]) {
  const shown = periodsShown(indicatorId, answering.reading.request.indicators)
  const params = { periods: shown?.filter((_, line) => !lines?.includes(line)) }
  await answering.use('set_chart_indicator', { indicatorId, ...(lines ? { op: 'open', params } : { op: 'close' }) })
}

/** Where the user can take back what the agent can't. */
function placeOfUndo({ type, undoable, scriptManage, scriptSave }: AgentAction): 'onCard' | 'onChart' | 'stays' {
  if (type === 'user_drawing_edit') return 'onChart'
  const isLost = (scriptManage && scriptManage.op !== 'rename') || (scriptSave && scriptSave.mode !== 'create')
  const isFinal = undoable === false || isLost || /^(?:support_ticket|pine_run|script_run)$/.test(type)
  return isFinal ? 'stays' : 'onCard'
}

export function lastChange(answering: Answering): EarlierAction | undefined {
  return changesBefore(answering).at(-1)
}

/** What was declined, has failed or is undone already is no change. */
export function changesBefore({ reading }: Answering): EarlierAction[] {
  return reading.earlierActions().filter(({ action }) => /^(?:applied|pending)$/.test(action.state))
}

export const LATEST = /\b(?:last|latest|newest)\b(?: ones?\b)?|最[后後新]一?|마지막/gi
/** The places in a list, the last one first. */
export const PLACES = [
  LATEST,
  /\b(?:first|1st)\b(?: one\b)?|第[一1]|最初|[一1][つ番]目|첫 ?번째/gi,
  /\b(?:second|2nd)\b(?: one\b)?|第[二2]|[二2][つ番]目|두 ?번째/gi,
  /\b(?:third|3rd)\b(?: one\b)?|第[三3]|[三3][つ番]目|세 ?번째/gi,
  /\b(?:fourth|4th)\b(?: one\b)?|第[四4]|[四4][つ番]目|네 ?번째/gi,
]
/** "The last two" */
const COUNT = /[2-4两二三四][个条根つ本]|[2-4두세네] ?개|\b(?:[2-4]|two|three|four)(?: ones)?\b/gi

/**
 * What earlier requests have added, and a text wants to go without naming it, the newest first. "Remove them all" means all
 * of it, and "remove them" maybe only the last ones, such as two lines. Empty for any other text.
 */
export function lastAdded(answering: Answering, text: string): Part[] {
  const isRemoval =
    /^(?:remove|off)$/.test(changesIn(text).join()) && saysOnly(text, REMOVE, OTHERS, SEVERAL, COUNT, ...PLACES)
  const done = isRemoval ? answering.reading.earlierActions().filter(({ action }) => action.state === 'applied') : []
  const ofEach = done.toReversed().map((one) => partsOf(answering, one).filter(({ adds }) => adds))
  const added = ofEach.flat()
  const place = PLACES.findIndex((words) => holdsAny(text, words))
  if (place >= 0) {
    const [counted = '1'] = withoutWords(text, ...PLACES).match(COUNT) ?? []
    const count = numberOf(/[a-z]+|./i.exec(counted)![0])
    const start = place === 0 ? 0 : added.length - place + 1 - count
    return start < 0 ? [] : added.slice(start, start + count)
  }
  if (holdsAny(text, OTHERS)) return added
  if (!holdsAny(text, SEVERAL)) return []
  const ofLast = ofEach.find((parts) => parts.length > 0) ?? []
  const other = added.findIndex(({ adds }) => adds !== added[0]!.adds)
  return [ofLast, added.slice(0, Math.max(other, 0))].find((some) => some.length > 1) ?? added
}

/** The only line that the last change has drawn, if it is still there. */
export function lastLine(answering: Answering): { id: string; price: number } | undefined {
  const { chartOps = [], chartOpResults = [] } = lastChange(answering)?.action ?? {}
  const [line, ...others] = chartOps.flatMap((op) => (op.kind === 'draw' ? op.shapes : []))
  if (line?.type !== 'horizontalLine' || others.length > 0) return undefined
  const isDrawn = chartOpResults.some(({ status, objectIds }) => status === 'applied' && objectIds.includes(line.id))
  return isDrawn ? { id: line.id, price: line.points[0]!.price } : undefined
}

/** One of the things that an action has done. */
interface Part {
  /** The sort of thing that is there since. */
  adds?: string
  /** The indicator that it has added a line to. */
  indicatorId?: string
  /** The indicator that goes as a whole. */
  closes?: string
  /** Missing when the page alone knows what was there before. */
  reverse?: () => Promise<unknown>
}

/** The last one first. */
function partsOf(answering: Answering, { action, interval: timeframe }: EarlierAction): Part[] {
  const { type, chartOps, chartOpResults = [], symbolSwitch, watchlistChange, objectIds = [] } = action
  const { userDrawingEdit: edit } = action
  const visible = (edit?.bulk ?? edit?.ops?.[0])?.patch?.visible
  if (edit && visible !== undefined) {
    const change = { op: 'update' as const, ...drawingsOf(edit), patch: { visible: !visible } }
    return [{ reverse: () => answering.use('edit_member_drawings', change) }]
  }
  if (symbolSwitch?.fromInstrumentId) {
    const { chartId, fromInstrumentId: instrumentId } = symbolSwitch
    return [{ reverse: () => answering.use('switch_chart_symbol', { chartId, instrumentId }) }]
  }
  if (watchlistChange?.op === 'add') {
    const instrumentIds = watchlistChange.items.map((item) => item.instrumentId)
    return [{ adds: type, reverse: () => answering.use('change_watchlist', { op: 'remove', instrumentIds }) }]
  }
  if (type === 'create_price_alert' && objectIds.length > 0)
    return [{ adds: type, reverse: () => answering.use('manage_alert', { op: 'delete', alertIds: objectIds }) }]
  const chartId = action.chartTarget?.chartId
  const done = chartOpResults.filter(({ status }) => status === 'applied').toReversed()
  return done.map(({ index, objectIds: ids }): Part => {
    const op = chartOps?.[index]
    const adds = op?.kind
    if (adds === 'draw') return { adds, reverse: () => answering.use('erase_chart_drawings', { chartId, ids }) }
    if (op?.kind === 'indicator' && op.indicator.op === 'open') return partOfIndicator(answering, action, ids)
    if (op?.kind !== 'view' || op.op !== 'set_timeframe' || timeframe === undefined) return {}
    return { reverse: () => answering.use('set_chart_view', { chartId, op: op.op, timeframe }) }
  })
}

/** What a request has added by opening an indicator: the whole of it, or averages beside those that were there. */
function partOfIndicator(answering: Answering, action: AgentAction, ids: readonly string[]): Part {
  const { authority, chartOps = [] } = action
  const [indicatorId] = shownNames(answering.reading.request.indicators, ({ instanceId }) => ids.includes(instanceId))
  // It may be gone already.
  if (!indicatorId) return { reverse: () => Promise.resolve() }
  const first = changesBefore(answering).find(({ action: { chartOpResults = [] } }) => {
    return chartOpResults.some(({ objectIds }) => objectIds.some((id) => ids.includes(id)))
  })
  // One that was there before has no layer in its name, and belongs to the user.
  if (first?.action.id === action.id && ids.some((id) => id.includes('#')))
    return { adds: 'indicator', closes: indicatorId, reverse: () => closeIndicator(answering, indicatorId) }
  const asked = withIndicatorNames(answering.read(authority?.quote ?? ''))
  // The places of its lines change when others go first.
  const linesAsked = () => linesNamedIn(asked, indicatorId, answering.reading.request.indicators)
  // "Make it 9" adds nothing, nor does a request for averages that were there.
  const setsPeriods = chartOps.some((op) => op.kind === 'indicator' && op.indicator.params)
  if (!setsPeriods || !linesAsked()?.length || holdsAny(asked, SET)) return {}
  return { adds: 'indicator', indicatorId, reverse: () => closeIndicator(answering, indicatorId, linesAsked()) }
}

/** Those that the last change has opened or set, in this answer or in an earlier one. */
export function lastIndicators(answering: Answering): string[] {
  const proposed = answering.proposals.flatMap(({ payload }) => payload.chartOps ?? []).at(-1)
  const last = proposed ? { chartOps: [proposed] } : lastChange(answering)?.action
  const { chartOps = [], chartOpResults = [] }: Partial<AgentAction> = last ?? {}
  const ids = chartOpResults.flatMap(({ objectIds }) => objectIds)
  const shown = shownNames(answering.reading.request.indicators, ({ instanceId }) => ids.includes(instanceId))
  // Until the page has reported, it goes by its type.
  return shown.length > 0 ? shown : chartOps.flatMap((op) => (op.kind === 'indicator' ? op.indicator.indicatorId : []))
}
