// What the editor holds while it is open, how it starts, and how it becomes alerts.
import { t } from '#app/i18n/i18n.ts'
import { displayTimeZone } from '#app/i18n/time/secondaryClock.ts'
import { priceDecimalsOf, stockOfCode } from '#features/alerts/rules/alertInstrument.ts'
import { findAlert, useAlertStore } from '#features/alerts/rules/AlertStore.ts'
import type { AlertInput } from '#features/alerts/rules/normalizeAlert.ts'
import { alertSentence } from '#features/alerts/list/ruleTexts.ts'
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import { shownQuoteOf } from '#market-data/quotes/useShownQuote.ts'
import {
  DEFAULT_COOLDOWN_MS,
  type Alert,
  type AlertFrequency,
  type AlertNotificationSettings,
} from '#packages/core/alerts/Alert.ts'
import { ALERT_TIMEFRAMES, DEFAULT_ALERT_TIMEFRAME } from '#packages/core/alerts/alertIndicators.ts'
import { frequencyOf } from '#packages/core/alerts/cloudAlertPayload.ts'
import { instrumentTitle } from '#packages/core/instruments/instrumentTitle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { zonedWallTimeToMs } from '#packages/core/markets/zones/zonedDate.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { AlertPrefill } from '#state/alerts/alertPrefill.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectActiveTimeframe, selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { hasEnded } from './alertEditing.ts'
import { buildAlertInputFromPicks, NO_CONDITION_FIELDS } from './alertInput.ts'
import { contentsOfAlert, priceEntry, toPick } from './catalog.ts'
import type { AlertPick, AlertPickerMode, PickContent } from './conditionForms.ts'
import { findStrategyTemplate } from './strategyTemplates.ts'

/** What the editor is opened for: an alert to edit, or a new one. */
export type EditorRequest = { alert: Alert } | { prefill: AlertPrefill }

export interface AlertDraft {
  edited?: Alert
  stock: StockInfo
  mode: AlertPickerMode
  picks: AlertPick[]
  timeframe: string
  frequency: AlertFrequency
  cooldownMs: number
  /** The date as a date field holds it, in the user's display zone. It is empty when the alert has no end. */
  lastDay: string
  message: string
}

export function timeframesOf(stock: StockInfo): string[] {
  return ALERT_TIMEFRAMES.filter((timeframe) => isTimeframeSupported(stock, timeframe))
}

/**
 * Returns undefined without an instrument, or for an alert that the editor cannot express. A prefill may give `code`,
 * `timeframe` and `message`, and a first card by `strategyId`, `price`, or `type: 'price'` for the last price.
 */
export function openDraft(request: EditorRequest): AlertDraft | undefined {
  const workspace = useAppStore.getState()
  const given: AlertPrefill = 'alert' in request ? { ...request.alert } : request.prefill
  const code = trimmedText(given['code'])
  const stock = code ? stockOfCode(code) : selectCurrentStock(workspace)
  if (!stock) return undefined
  const edited = 'alert' in request ? request.alert : undefined
  const contents = edited ? contentsOfAlert(edited) : prefilledContents(given, stock)
  if (!contents) return undefined
  const wanted = [trimmedText(given['timeframe']), selectActiveTimeframe(workspace)]
  return {
    edited,
    stock,
    mode: edited ? 'combined' : 'independent',
    picks: contents.map((content) => toPick(content, t)),
    timeframe: wanted.find((timeframe) => timeframesOf(stock).includes(timeframe)) ?? DEFAULT_ALERT_TIMEFRAME,
    frequency: edited ? frequencyOf(edited) : 'once',
    cooldownMs: edited?.cooldownMs ?? DEFAULT_COOLDOWN_MS,
    lastDay: edited?.expiresAt ? dayEntry(edited.expiresAt - 1) : '',
    message: trimmedText(given['message']),
  }
}

/** The cards of each alert that the draft becomes. */
export function alertsOf({ mode, picks }: AlertDraft): AlertPick[][] {
  return mode === 'combined' ? [picks] : picks.map((pick) => [pick])
}

export function summarizePicks(picks: readonly AlertPick[], timeframe: string): string {
  return picks.length > 0 ? alertSentence(buildAlertInputFromPicks(picks, timeframe, 'once'), t) : ''
}

/** The end of the last day. */
export function expiryOf({ lastDay }: Pick<AlertDraft, 'lastDay'>): number | undefined {
  const [year = NaN, month = NaN, day = NaN] = lastDay.split('-').map(Number)
  return lastDay ? zonedWallTimeToMs({ year, month, day: day + 1 }, 0, displayTimeZone()) : undefined
}

interface SavedDraft {
  draft: AlertDraft
  /** As the editor has opened with it. */
  opened: AlertDraft
  notificationSettings: AlertNotificationSettings
  hasNewChannels: boolean
}

/**
 * Saving an edit also starts the rule, as one would expect of a rule that has fired and is given a new level. Of a rule
 * that exists, only what was changed in the editor is written, so that another tab's changes stay. Returns the rules' ids.
 */
export function saveDraft({ draft, opened, notificationSettings, hasNewChannels }: SavedDraft): string[] {
  const { edited, stock, timeframe, frequency, cooldownMs } = draft
  const { addAlert, updateAlert } = useAlertStore.getState()
  // Another device may have deleted the rule while it was being edited.
  const existing = edited && findAlert(edited.id)
  const isNew = (...fields: (keyof AlertDraft)[]) => !existing || fields.some((field) => draft[field] !== opened[field])
  return alertsOf(draft).map((picks) => {
    const input: AlertInput = {
      ...(isNew('picks', 'timeframe', 'frequency') && {
        ...NO_CONDITION_FIELDS,
        ...buildAlertInputFromPicks(picks, timeframe, frequency),
      }),
      code: edited?.code ?? toQualifiedCode(stock),
      // A name that somebody gave the rule stays, unless it is the message. Otherwise it is the record's own: what is
      // stored does not depend on the page's language.
      name: (!edited?.message && edited?.name) || instrumentTitle(stock).title,
      ...(isNew('message') && { message: draft.message.trim() || undefined }),
      enabled: true,
      ...(isNew('cooldownMs') && { cooldownMs }),
      // The end of a day that was chosen in another display zone may have passed before the shown one's has.
      ...((isNew('lastDay') || hasEnded(existing ?? {})) && { expiresAt: expiryOf(draft) }),
      ...((!existing || hasNewChannels) && { notificationSettings }),
    }
    if (existing) updateAlert(existing.id, { ...input, enablementIntent: 'user_resume' })
    else addAlert(input)
    return existing?.id ?? useAlertStore.getState().alerts.at(-1)!.id
  })
}

function dayEntry(timeMs: number): string {
  return new Date(timeMs).toLocaleDateString('sv', { timeZone: displayTimeZone() })
}

function prefilledContents({ type, price, strategyId }: AlertPrefill, stock: StockInfo): PickContent[] {
  const strategy = findStrategyTemplate(trimmedText(strategyId))
  if (strategy) return [{ type: 'strategy', strategyId: strategy.id, signal: 'both' }]
  if (type !== 'price' && !isFiniteNumber(price)) return []
  const last = shownQuoteOf(stock)?.price
  const operator = isFiniteNumber(price) && last && price < last ? 'crossing_down' : 'crossing_up'
  return [{ type: 'price', operator, value: priceEntry(price ?? last, priceDecimalsOf(stock)) }]
}
