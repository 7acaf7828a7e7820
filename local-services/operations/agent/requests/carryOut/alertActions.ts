// Sets alerts, and changes those that the user has.
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { tellNoAlerts } from '#local-services/operations/agent/answerer/member/alertsTopic.ts'
import { isFarFrom } from '#local-services/operations/agent/answerer/question/followUps.ts'
import { idsNamedIn, UNCLEAR } from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import type { ToolData } from '#local-services/operations/agent/tools/agentTools.ts'
import { changeText, priceText, quotedPrice } from '#local-services/operations/agent/wording/figures.ts'
import { ABOUT_ALERT, ABOUT_LAST, REFUSALS, WHICH_ALERT } from '#local-services/operations/agent/wording/refusals.ts'
import { FIRED } from '#local-services/operations/alerts/storedAlerts.ts'
import type { AlertProposal } from '#packages/core/agent/actions/memberActions.ts'
import { ALERT_INDICATORS, OVER_LEVELS } from '#packages/core/alerts/alertIndicators.ts'
import type { Around, HandlersOf } from './ActionHandler.ts'
import { findPrice, isNoPriceOf, movedTo } from './pricesMeant.ts'
import { wasRefused } from '#local-services/operations/agent/requests/actionsBefore.ts'
import { segmentsOf } from '#local-services/operations/agent/requests/reading/segments.ts'
import type {
  AlertAction,
  AlertCondition,
  AlertsMeant,
  Kept,
  Move,
  PriceMeant,
} from '#local-services/operations/agent/requests/RequestedAction.ts'

/** Whatever goes further is a price. */
const MAX_LEVEL = 100

type UserAlert = ToolData<'list_alerts'>['alerts'][number]

export const ALERT_ACTIONS: HandlersOf<AlertAction> = {
  async alert(answering, { instrumentIds, condition: asked, isRepeated: repeat }, around) {
    // "How's Tesla?", which isn't listed, and then "alert me at 200"
    const isUnlisted = answering.reading.earlierTurns().at(-1)?.targetClarifications?.length
    if (!instrumentIds && isUnlisted) return answering.say(UNCLEAR)
    const condition = instrumentIds ? asked : (ofIndicator(answering, asked, around) ?? asked)
    // "QQQ instead", which was refused, and then "alert me at 600" beside a share at 2000
    const price = 'price' in condition && typeof condition.price === 'number' ? condition.price : undefined
    if (!instrumentIds && wasRefused(answering) && isFarFrom(answering, price)) return answering.say(UNCLEAR)
    for (const id of instrumentIds ?? instrumentsNear(answering, asked)) {
      const instrument = answering.instrument(id)
      if (!instrument) continue
      const { instrumentId } = instrument
      if ('indicator' in condition) {
        await answering.use('create_price_alert', { instrumentId, repeat, indicator: condition.indicator })
        continue
      }
      const price = await tradedPrice(answering, condition.price, instrument, around)
      if (price === undefined) continue
      const isAlone = !instrumentIds && !condition.direction
      if (isNoPriceOf(answering, instrument, price, { isAlone })) return answering.say(ABOUT_ALERT.canWaitFor)
      await answering.use('create_price_alert', { instrumentId, repeat, price, direction: condition.direction })
      if (answering.steps.at(-1)?.errorCode !== 'already_reached') continue
      answering.startLine()
      answering.say(ABOUT_ALERT.isThere, { price: priceText(instrument, price) })
    }
  },

  async moveAlert(answering, { to, ...meant }, around) {
    const pending = pendingAlert(answering, meant)
    if (pending) return proposeAnew(answering, pending, to)
    const alerts = await findAlerts(answering, meant, around)
    if (alerts.length === 0) return
    // "Move the alert to 160" is about none that waits for thousands.
    const near = alerts.filter(({ symbol }) => {
      return (
        typeof to !== 'number' ||
        !isFarFrom(answering, to, answering.reading.markets.catalogue.findBySymbol(symbol)?.instrumentId)
      )
    })
    const one = onlyOne(answering, near.length > 0 ? near : alerts)
    const moved = typeof to !== 'number' && meant.howMany === 'all' ? alerts : one ? [one] : []
    if (moved.length === 0) return answering.say(WHICH_ALERT)
    for (const { id, symbol, condition } of moved) {
      const instrument = answering.reading.markets.catalogue.findBySymbol(symbol)
      const price = movedTo(to, levelOf(condition))
      await answering.use('manage_alert', {
        op: 'set_threshold',
        price: instrument ? quotedPrice(instrument, price) : price,
        alertIds: [id],
      })
    }
  },

  removeAlerts: async (answering, meant, around) =>
    manage(answering, 'delete', await findAlerts(answering, meant, around), meant),

  async pauseAlerts(answering, { howMany = 'all', ...meant }, around) {
    const alerts = await findAlerts(answering, meant, around)
    const running = alerts.filter(({ status = 'active' }) => status === 'active')
    await manage(answering, 'pause', running, { ...meant, howMany })
  },

  /** Whoever resumes "my alerts" means those that were paused, as long as there are any. */
  async resumeAlerts(answering, { howMany = 'all', ...meant }, around) {
    const alerts = await findAlerts(answering, meant, around)
    const resting = alerts.filter(({ status = 'active' }) => status !== 'active')
    const paused = resting.filter(({ statusReason }) => statusReason !== FIRED)
    await manage(answering, 'resume', paused.length > 0 ? paused : resting, { ...meant, howMany })
  },
}

type PriceAlert = AlertProposal & { price: number }

/** The alert that the last answer has proposed, and that the user has neither confirmed nor cancelled. */
function pendingAlert({ reading }: Answering, { instrumentIds, prices }: AlertsMeant): PriceAlert | undefined {
  const { action } = reading.earlierActions().at(-1) ?? {}
  const proposal = action?.state === 'pending' ? action.alertProposal : undefined
  if (proposal?.price === undefined) return undefined
  const isMeant = instrumentIds?.includes(proposal.instrumentId) ?? true
  return isMeant && (prices?.includes(proposal.price) ?? true) ? proposal : undefined
}

async function proposeAnew(answering: Answering, pending: PriceAlert, to: Move): Promise<void> {
  const { instrumentId, price } = pending
  const proposed = await answering.use('create_price_alert', { instrumentId, price: movedTo(to, price) })
  if (proposed) tellPending(answering, pending)
}

function tellPending(answering: Answering, { instrumentId, price }: PriceAlert): void {
  const instrument = answering.instrument(instrumentId)
  if (instrument) answering.say(ABOUT_LAST.earlierWaits, { price: priceText(instrument, price) })
}

/** "Add the RSI, and alert me below 30" names no price of the chart's share. */
function ofIndicator(answering: Answering, condition: AlertCondition, { actions }: Around): AlertCondition | undefined {
  if (!('price' in condition) || typeof condition.price !== 'number') return undefined
  const { price: level, direction } = condition
  if (!isFarFrom(answering, level)) return undefined
  const before = segmentsOf(answering.reading.earlierTurns().at(-1)?.question ?? '').flatMap(({ words }) => words)
  const names = [
    ...before.map(({ role, value }) => (role === 'indicator' ? value : '')),
    ...actions.map((action) => (action.kind === 'addIndicator' ? action.indicatorId : '')),
  ]
  const name = ALERT_INDICATORS.findLast((one) => names.includes(one) && OVER_LEVELS[one])
  const levels = name && OVER_LEVELS[name]
  if (!levels || level > MAX_LEVEL) return undefined
  const isAbove = direction ? direction === 'above' : level > (levels.rises_to + levels.falls_to) / 2
  return { indicator: { name, sign: isAbove ? 'rises_to' : 'falls_to', level } }
}

/** "How's AAPL doing? Alert me at 200" is about what the question names, if only that trades there. */
function instrumentsNear(answering: Answering, condition: AlertCondition): readonly (string | undefined)[] {
  const price = 'price' in condition && typeof condition.price === 'number' ? condition.price : undefined
  if (!isFarFrom(answering, price)) return [undefined]
  const named = idsNamedIn(answering.question, answering.reading.markets.catalogue)
  const near = named.filter((id) => !isFarFrom(answering, price, id))
  return near.length === 1 ? near : [undefined]
}

/** An alert waits for prices as they are traded, and a chart may show others. */
async function tradedPrice(
  answering: Answering,
  meant: PriceMeant,
  instrument: Instrument,
  { actions }: Around,
): Promise<number | undefined> {
  const { markets, request } = answering.reading
  // "Draw a line at 2000 and alert me there": the line is where the chart has that price.
  const isDrawn = actions.some((action) => action.kind === 'draw' && action.prices?.includes(meant))
  if (typeof meant === 'number' && isDrawn) return markets.tradedPrice(instrument, meant, request.context!.adjustment)
  if (typeof meant === 'object' && 'percent' in meant) {
    // A replay may lie before a payout.
    const { last } = markets.quoteIn(instrument, 'qfq')
    const price = quotedPrice(instrument, last * (1 + meant.percent / 100))
    answering.startLine()
    answering.say(ABOUT_ALERT.isAtPercent, { change: changeText(meant.percent), price: priceText(instrument, price) })
    return price
  }
  const found = await findPrice(answering, meant, instrument)
  return found && markets.tradedPrice(instrument, found.price, found.adjustment)
}

/**
 * Without those that are to stay, or that the answer changes already: "Delete the one at 2100, and pause the others". When none
 * is left, the answer has said why.
 */
async function findAlerts(answering: Answering, meant: AlertsMeant, { kept }: Around): Promise<UserAlert[]> {
  const { alerts = [] } = (await answering.use('list_alerts', {})) ?? {}
  const isKept = (alert: UserAlert) => kept.alerts.some((one) => isMeant(answering, alert, one))
  // "Delete all alerts but the one at 1500" when there is none.
  if (kept.alerts.length > 0 && !alerts.some(isKept)) {
    answering.say(WHICH_ALERT)
    return []
  }
  const changed = answering.proposals.flatMap(({ payload }) => payload.alertChange?.items ?? [])
  // "Pause my alerts, keep the RSI" leaves the alert that waits for it.
  const ofKept = kept.indicators.map(({ indicatorId }): AlertsMeant => ({ indicatorId }))
  const isFree = (alert: UserAlert) => {
    return changed.every(({ alertId }) => alertId !== alert.id) && !ofKept.some((one) => isMeant(answering, alert, one))
  }
  const found = alerts.filter((alert) => isFree(alert) && !isKept(alert) && isMeant(answering, alert, meant))
  if (found.length === 0) tellNoneFound(answering, meant)
  return found
}

function tellNoneFound(answering: Answering, meant: AlertsMeant): void {
  const pending = pendingAlert(answering, meant)
  // Another device has deleted it since it was chosen.
  if (meant.alertIds) answering.say(REFUSALS.alertMissing, { request: answering.asWritten(answering.quote) })
  else if (pending) tellPending(answering, pending)
  else tellNoAlerts(answering)
}

function isMeant(
  answering: Answering,
  { id, symbol, condition }: UserAlert,
  { alertIds, instrumentIds, prices, indicatorId }: Kept['alerts'][number],
): boolean {
  if (alertIds) return alertIds.includes(id)
  const isOfIndicator = indicatorId === undefined || JSON.stringify(condition).includes(`"${indicatorId}"`)
  const isOfInstrument = instrumentIds?.some((id) => answering.instrument(id)?.displaySymbol === symbol) ?? true
  return isOfInstrument && isOfIndicator && (prices?.includes(levelOf(condition)) ?? true)
}

function levelOf(condition: UserAlert['condition']): number {
  return Number(condition['threshold'] ?? condition['price'])
}

/** "The alert" is the chart's own, if it has only one. */
function onlyOne(answering: Answering, alerts: readonly UserAlert[]): UserAlert | undefined {
  const ofChart = alerts.filter(({ symbol }) => symbol === answering.instrument()?.displaySymbol)
  return [alerts, ofChart].find(({ length }) => length === 1)?.[0]
}

async function manage(
  answering: Answering,
  op: 'delete' | 'pause' | 'resume',
  alerts: readonly UserAlert[],
  { howMany, prices = [] }: AlertsMeant,
): Promise<void> {
  if (alerts.length === 0) return
  // "Delete the one at 2100, and the one at 150"
  const areNamed = prices.length >= alerts.length
  const one = howMany === 'one' ? onlyOne(answering, alerts) : undefined
  if (alerts.length > 1 && howMany !== 'all' && !one && !areNamed) return answering.say(WHICH_ALERT)
  await answering.use('manage_alert', { op, alertIds: (one ? [one] : alerts).map(({ id }) => id) })
}
