// In which time zone the agent's texts show times. A reader of the mainland edition sees Beijing time throughout.
import { t } from '#app/i18n/i18n.ts'
import { formatDateInMarketZone, formatMonthDayInMarketZone } from '#app/i18n/time/zoneTexts.ts'
import { BEIJING_TIME_ZONE, MARKET_TIME_ZONES } from '#packages/core/markets/zones/marketTimeZone.ts'
import { byEdition, getEdition } from '#packages/core/markets/edition.ts'
import { zonedDateTimeParts } from '#packages/core/markets/zones/zonedDate.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'

/** By the second part of an identifier such as "global.kr-stock.005930". */
const KIND_TIME_ZONES: Record<string, string> = {
  'hk-stock': BEIJING_TIME_ZONE,
  'hk-index': BEIJING_TIME_ZONE,
  'hk-etf': BEIJING_TIME_ZONE,
  'tw-stock': BEIJING_TIME_ZONE,
  'kr-stock': MARKET_TIME_ZONES.KR,
  'jp-stock': MARKET_TIME_ZONES.JP,
  'in-stock': MARKET_TIME_ZONES.IN,
}
const MAINLAND_READERS_KINDS = ['kr-stock', 'jp-stock']

export function agentDisplayTimeZone(): string {
  if (getEdition() === 'cn') return BEIJING_TIME_ZONE
  return new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC'
}

export function agentTimeLabel(): string {
  return t(byEdition({ cn: 'chartAgent.common.beijingTime', global: 'chartAgent.common.localTime' }))
}

export function selectionRangeLabelKey(): string {
  return byEdition({ cn: 'chartAgent.turn.selectionRange', global: 'chartAgent.turn.selectionRangeDates' })
}

/** Says which clock a time is read from, where readers live in several zones. */
export function withTimeZoneLabel(text: string): string {
  return getEdition() === 'cn' || !text ? text : `${text} ${agentTimeLabel()}`
}

/** The zone in which an answer's times about an instrument are read. */
export function agentTimeZoneFor(instrumentId: string): string {
  const [, kind = ''] = lowerText(instrumentId).split('.')
  if (getEdition() === 'cn' && !MAINLAND_READERS_KINDS.includes(kind)) return BEIJING_TIME_ZONE
  return chartDayZone(instrumentId)
}

/**
 * The zone by which the chart dates the instrument's days. In Beijing's time, which a reader of the mainland edition
 * sees, the days of US shares and coins end on the next date.
 */
export function chartDayZone(instrumentId: string): string {
  const [domain, kind = ''] = lowerText(instrumentId).split('.')
  const kindZone = domain === 'global' && Object.hasOwn(KIND_TIME_ZONES, kind) ? KIND_TIME_ZONES[kind]! : undefined
  return !domain || domain === 'cn' || domain === 'hk' ? BEIJING_TIME_ZONE : (kindZone ?? 'UTC')
}

/** The zone of the instrument's own days. */
export function instrumentTimeZone(instrumentId: string): string {
  return getEdition() === 'cn' && instrumentId.startsWith('us.') ? 'UTC' : agentTimeZoneFor(instrumentId)
}

/** The zone in which a time is the start of a day, so that the bar of a day is named by its own date. */
export function dayBoundaryTimeZone(timeMs: number, instrumentIds: readonly string[]): string {
  const zones = [BEIJING_TIME_ZONE, ...instrumentIds.map(agentTimeZoneFor), 'UTC']
  const isMidnight = (zone: string) => {
    const parts = zonedDateTimeParts(timeMs, zone)
    return parts?.hh === '00' && parts.mi === '00'
  }
  return zones.find(isMidnight) ?? BEIJING_TIME_ZONE
}

/** 2024-03-05 */
export function agentDateText(timeMs: number, zone: string): string {
  return formatDateInMarketZone(timeMs, zone)
}

/** 03/05 */
export function agentMonthDayText(timeMs: number, zone: string): string {
  return formatMonthDayInMarketZone(timeMs, zone)
}

/** 2024/03/05 */
export function agentDayText(timeMs: number, zone: string): string {
  return agentDateText(timeMs, zone).replaceAll('-', '/')
}
