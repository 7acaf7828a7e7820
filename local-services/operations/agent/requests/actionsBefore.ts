// What "it" can be about: what the last answer has done, as the records of requests.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import {
  isFarFrom,
  isNearer,
  lastAnswered,
  toldFigures,
  spokenOfBefore,
} from '#local-services/operations/agent/answerer/question/followUps.ts'
import { idsNamedIn } from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import { priceIn } from '#local-services/operations/agent/answerer/question/prices.ts'
import { readWatchlistGroups } from '#local-services/operations/agent/tools/member/watchlistGroups.ts'
import type { AgentAction, UserDrawingEdit } from '#packages/core/agent/actions/AgentAction.ts'
import type { ChartOp, IndicatorOp, IndicatorStyleChange } from '#packages/core/agent/actions/ChartOp.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { ChartType } from '#packages/core/chart/ChartSettings.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { panesOf } from './carryOut/chartsMeant.ts'
import { periodsOf, shownOfType, type ShownIndicator } from './carryOut/shownIndicators.ts'
import { takesAway } from './reading/kept.ts'
import { segmentsOf } from './reading/segments.ts'
import { ADDING } from './reading/words/verbs.ts'
import { has, isThing } from './reading/words/Word.ts'
import type { Look, RequestedAction } from './RequestedAction.ts'

/** Of an answer that has only told figures, the instruments that it was about are as good as shown. */
export function actionsBefore(answering: Answering): readonly RequestedAction[] {
  const last = lastAnswered(answering)
  if (last && turnActions(last).length > 0 && hasGoneOn(answering, last)) return []
  const done = last ? doneIn(last) : []
  const requests =
    done.length > 0
      ? severalMeant(
          answering,
          done.flatMap((one) => requestsFor(answering, one)),
        )
      : []
  const price = priceIn(answering.question)
  // "Make the right chart weekly", "alert me at 3800": the price tells which of the two charts is meant.
  const other = panesOf(answering.reading.request).find(({ chartId }) => chartId === chartBefore(answering))
  const isOther = other && (price === undefined || isNearer(answering, price, other.instrumentId))
  if (isOther) return [...requests, asShown(other.instrumentId)]
  // "How's BTC?", "add RSI", "alert me at 90k": only a price as far away is still about bitcoin.
  if (done.length > 0 && !isFarFrom(answering, price)) return requests
  const spokenOf = idsNamedIn(spokenOfBefore(answering) ?? '', answering.reading.markets.catalogue)
  // After "How's BTC?", an alert at 2100 is for the share of the chart that trades there.
  const meant = spokenOf.filter((id) => !isFarFrom(answering, price, id) || isFarFrom(answering, price))
  return [...requests, ...meant.map(asShown)]
}

/**
 * Whether the user has asked for something else since, which was refused. "Add KDJ", "switch to RSI" and "period 9": nobody can
 * tell that this is about KDJ.
 */
function hasGoneOn({ reading }: Answering, last: Turn): boolean {
  const turns = reading.earlierTurns()
  const known = segmentsOf(last.question).flatMap(({ words }) => words)
  const since = turns.slice(turns.findIndex(({ id }) => id === last.id) + 1)
  const words = since.flatMap(({ question }) => segmentsOf(question).flatMap((segment) => segment.words))
  return words.some((word) => {
    return isThing(word) ? !has(known, word.role, word.value) : word.role === 'verb' && ADDING.has(word.value)
  })
}

/** Whether nothing has come of the last request. */
export function wasRefused({ reading }: Answering): boolean {
  const last = reading.earlierTurns().at(-1)
  return last !== undefined && turnActions(last).length === 0 && !toldFigures(last)
}

/** Whether that one was about the watchlist. */
export function isListOpen(answering: Answering): boolean {
  if (!wasRefused(answering)) return false
  const words = segmentsOf(answering.reading.earlierTurns().at(-1)!.question).flatMap((segment) => segment.words)
  return has(words, 'verb') && (has(words, 'watchlist') || has(words, 'group'))
}

function asShown(instrumentId: string): RequestedAction {
  return { kind: 'show', instrumentId, quote: '' }
}

/** The other chart that the last answer has changed, unless the user has turned to another one since. */
export function chartBefore(answering: Answering): string | undefined {
  const { context } = answering.reading.request
  const last = answering.reading.earlierTurns().at(-1)
  if (!last || last.context?.chartId !== context?.chartId) return undefined
  const changed = doneIn(last).flatMap(
    ({ chartTarget, symbolSwitch }) => chartTarget?.chartId ?? symbolSwitch?.chartId ?? [],
  )
  const [chartId, ...others] = new Set(changed)
  return others.length > 0 || chartId === context?.chartId ? undefined : chartId
}

function doneIn(turn: Turn): AgentAction[] {
  return turnActions(turn).filter(({ state }) => state === 'applied' || state === 'pending')
}

/** After "add RSI" and "add MACD", "remove them" is about both, "the first one" is the RSI, and "remove them all" about lines drawn earlier as well. */
function severalMeant(answering: Answering, last: readonly RequestedAction[]): readonly RequestedAction[] {
  const { question, reading } = answering
  const words = segmentsOf(question).flatMap((segment) => segment.words)
  const areAll = has(words, 'all')
  const isCounted = has(words, 'some', 'first') || has(words, 'some', 'second')
  const areSeveral = has(words, 'both') || has(words, 'it', 'them') || isCounted
  if (!areAll && (last.length !== 1 || !areSeveral)) return last
  const turns = reading.earlierTurns().map((turn) => doneIn(turn).flatMap((one) => requestsFor(answering, one)))
  // After "remove the MACD" and "the RSI, too", "bring them all back" is about these two.
  const areGone = last.every(takesAway)
  const isMeant = (actions: readonly RequestedAction[]) =>
    areAll ? !areGone || actions.every(takesAway) : actions.every(({ kind }) => kind === last[0]?.kind)
  return turns.slice(turns.findLastIndex((actions) => !isMeant(actions)) + 1).flat()
}

function requestsFor(answering: Answering, action: AgentAction): RequestedAction[] {
  const { chartOps = [], symbolSwitch, userDrawingEdit, alertProposal, alertChange, settingsChange } = action
  const { watchlistChange, watchlistGroupChange, authority } = action
  const quote = authority?.quote ?? ''
  if (symbolSwitch) return [{ quote, kind: 'show', instrumentId: symbolSwitch.toInstrumentId }]
  if (userDrawingEdit) return [{ quote, ...editOf(userDrawingEdit) }]
  if (alertProposal) {
    const { instrumentId, price } = alertProposal
    return [{ quote, kind: 'alert', instrumentIds: [instrumentId], condition: { price: price ?? 'latest' } }]
  }
  if (alertChange) {
    const { catalogue } = answering.reading.markets
    const instrumentIds = alertChange.items.flatMap(({ symbol }) => catalogue.findBySymbol(symbol)?.instrumentId ?? [])
    const prices = alertChange.items.flatMap(({ toValue, condition: { params } }) => {
      const level = toValue ?? Number(params['threshold'] ?? params['price'])
      return Number.isFinite(level) ? level : []
    })
    const [to] = prices
    if (alertChange.op === 'set_threshold' && to !== undefined) return [{ quote, kind: 'moveAlert', to, instrumentIds }]
    const kind = alertChange.op.startsWith('delete')
      ? 'removeAlerts'
      : alertChange.op === 'pause'
        ? 'pauseAlerts'
        : 'resumeAlerts'
    return [{ quote, kind, prices, instrumentIds }]
  }
  if (watchlistChange) {
    const kind = watchlistChange.op === 'add' ? 'watch' : 'unwatch'
    const { items, groupId } = watchlistChange
    const group = readWatchlistGroups(answering.reading.docs).find(({ id }) => id === groupId)?.name
    return [{ quote, kind, instrumentIds: items.map(({ instrumentId }) => instrumentId), group }]
  }
  if (watchlistGroupChange) {
    const { name, groupName, items } = watchlistGroupChange
    const instrumentIds = items?.map(({ instrumentId }) => instrumentId)
    return [withoutUndefined<RequestedAction>({ quote, kind: 'watch', group: name ?? groupName, instrumentIds })]
  }
  if (settingsChange) {
    return settingsChange.ops.flatMap((op): RequestedAction[] => {
      return op.setting === 'theme'
        ? [{ quote, kind: 'theme', brightness: op.theme.includes('dark') ? 'dark' : 'light' }]
        : []
    })
  }
  // A line in another color takes the place of the old one.
  const isRedrawn = chartOps.some(({ kind }) => kind === 'draw')
  const ops = isRedrawn ? chartOps.filter(({ kind }) => kind !== 'erase') : chartOps
  return ops.flatMap((op) => requestsForOp(answering, op, quote))
}

function editOf({ ops, bulk }: UserDrawingEdit) {
  const { op, patch = {} } = bulk ?? ops?.[0] ?? { op: 'update' }
  const types = [...new Set(ops?.map(({ type }) => type) ?? [bulk?.drawingType])]
  const meant = { type: types.length === 1 ? types[0] : undefined, price: patch.price, howMany: 'all' as const }
  if (op === 'remove') return { kind: 'removeDrawings' as const, ...meant }
  if (patch.visible === undefined) return { kind: 'setDrawings' as const, look: patch as Look, ...meant }
  return { kind: patch.visible ? ('showDrawings' as const) : ('hideDrawings' as const), ...meant }
}

function requestsForOp(answering: Answering, op: ChartOp, quote: string): RequestedAction[] {
  switch (op.kind) {
    case 'indicator':
      return [{ quote, ...indicatorOf(answering, op.indicator, quote) }]
    case 'indicator_clear':
      return [{ quote, kind: 'removeIndicators' }]
    case 'draw': {
      const prices = op.shapes.flatMap(({ type, points }) => (type === 'horizontalLine' ? points[0]!.price : []))
      const [shape] = op.shapes
      if (prices.length > 0) return [{ quote, kind: 'draw', type: 'horizontalLine', prices }]
      const type = shape?.type === 'ray' ? 'trendLine' : shape?.type === 'rectangle' ? 'rectangle' : 'fibonacci'
      return [{ quote, kind: 'draw', type }]
    }
    case 'erase': {
      const [shape, ...others] = op.shapes
      const price = others.length === 0 && shape?.type === 'horizontalLine' ? shape.points[0]!.price : undefined
      return [{ quote, kind: 'removeDrawings', price, whose: 'agent', howMany: 'all' }]
    }
    case 'view':
      if (op.op !== 'set_timeframe') return []
      return [{ quote, kind: 'timeframe', timeframe: op.customTimeframe?.id ?? op.interval }]
    case 'layout':
      return [{ quote, kind: 'grid', grid: op.layout }]
    case 'display':
      if (op.op === 'set_volume_pane') return [{ quote, kind: 'volume', isShown: op.volumePane }]
      return op.op === 'set_chart_type' ? [{ quote, kind: 'type', chartType: op.chartType as ChartType }] : []
    case 'research_tool':
      return [{ quote, kind: 'analysis', analysis: op.tool, isShown: op.op !== 'close' }]
    case 'replay':
      return [{ quote, kind: op.op === 'exit' ? 'exitReplay' : op.op === 'pause' ? 'pauseReplay' : 'playReplay' }]
    default:
      return []
  }
}

/** Of several averages, those are meant whose periods were said, or that got another look. */
function indicatorOf({ reading }: Answering, change: IndicatorOp, quote: string) {
  const { op, indicatorId, params = {}, visible, style } = change
  if (op === 'close') return { kind: 'removeIndicator' as const, indicatorId }
  if (visible === false) return { kind: 'hideIndicator' as const, indicatorId }
  const set = Object.values(params).flat() as number[]
  if (style && set.length === 0) {
    const [shown] = shownOfType(reading.request.indicators, indicatorId)
    return { kind: 'setIndicator' as const, indicatorId, ...withNumbers(shown ? periodsWith(style, shown) : []) }
  }
  const said = (quote.match(/\d+/g) ?? []).map(Number)
  const added = said.filter((number) => set.includes(number))
  // "Remove the 50" leaves the other averages.
  const isWithout = op === 'configure' && said.length > 0 && added.length === 0
  return isWithout
    ? { kind: 'removeIndicator' as const, indicatorId, numbers: said }
    : { kind: 'addIndicator' as const, indicatorId, ...withNumbers(added) }
}

const withNumbers = (numbers: readonly number[]) => (numbers.length > 0 ? { numbers } : {})

/** Of the lines that a change of the look was for. Empty when it was for all of them. */
function periodsWith(style: IndicatorStyleChange, shown: ShownIndicator): number[] {
  const periods = periodsOf(shown) ?? []
  const looks = [style.colors, style.lineStyles, style.lineWidths].flatMap((one) => (one ? [one] : []))
  const changed = periods.filter((_, line) => looks.some((one) => one[line] != null))
  return changed.length < periods.length || periods.length === 1 ? changed : []
}
