// When the money flows of A-shares come out: once on each trading day, in the evening.
import { t } from '#app/i18n/i18n.ts'
import { isCnTradingDay, isExchangeOpenOn } from '#packages/core/markets/calendars/tradingDays.ts'
import { dateKeyOfDay, DAY_MS, HOUR_MS, MINUTE_MS, SECOND_MS, twoDigits } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { compactTradeDate, dashedTradeDate, tradeDateKeyOfTime } from '#packages/core/markets/zones/tradeDates.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'

/**
 * Hour of the day in Beijing. It sets the time of each update and is also written into the text
 * shown when no update is found.
 */
const UPDATE_HOUR = 19
/** How many days, with today, are searched for the next update. */
const SEARCH_DAYS = 21
/**
 * `waiting` is the pause between reads while today's figures are due. `grace` is added after a
 * known update time so that the read doesn't come too early, and `fallback` serves when no update
 * time is known.
 */
const REFRESH_MS = { waiting: MINUTE_MS, grace: 5 * SECOND_MS, fallback: 5 * MINUTE_MS, least: SECOND_MS }

interface OfficialUpdate {
  /** YYYYMMDD. */
  tradeDate: string
  updateAtMs: number
}

export interface OfficialMoneyFlowHint {
  phase: 'current' | 'waiting' | 'countdown' | 'next-trading-day'
  label: string
  title: string
  nextUpdateAtMs: number | null
}

/** The first update after the instant, searched from so many days after its date in China. */
export function nextOfficialUpdate(nowMs: number, firstDayOffset: number): OfficialUpdate | null {
  const today = zonedDay(nowMs, BEIJING_TIME_ZONE)
  // An offset of 0 lets today's own update count, while 1 starts with tomorrow.
  for (let day = today + firstDayOffset; day < today + firstDayOffset + SEARCH_DAYS; day++) {
    const updateAtMs = updateTimeOn(day)
    // The comparison is strict, so at 19:00:00 sharp today's update is no longer the next one.
    if (isExchangeOpenOn('cn-stock', day) && updateAtMs > nowMs) {
      return { tradeDate: compactTradeDate(dateKeyOfDay(day)), updateAtMs }
    }
  }
  return null
}

/**
 * Rounds up to whole seconds, so 00:00:00 appears only once the target is reached, and a target in
 * the past stays there. With 90,060,500 ms left it takes 90,061 s, which gives 1 day and 01:01:01.
 */
export function formatUpdateCountdown(targetMs: number, nowMs: number): string {
  const leftMs = Math.max(0, Math.ceil((targetMs - nowMs) / SECOND_MS)) * SECOND_MS
  const [days, restMs] = [Math.floor(leftMs / DAY_MS), leftMs % DAY_MS]
  const parts = [restMs / HOUR_MS, (restMs % HOUR_MS) / MINUTE_MS, (restMs % MINUTE_MS) / SECOND_MS]
  const clock = parts.map((part) => twoDigits(Math.floor(part))).join(':')
  return days > 0 ? t('platformUi.moneyFlow.countdownDays', { days, clock }) : clock
}

/** `tradeDate` is that of the newest figures at hand. */
export function officialMoneyFlowHintState(
  tradeDate: string | null | undefined,
  nowMs = Date.now(),
): OfficialMoneyFlowHint {
  const today = tradeDateKeyOfTime(nowMs)
  const held = compactTradeDate(tradeDate ?? '')
  const text = (name: string, params: Record<string, string | number> = {}) =>
    t(`platformUi.moneyFlow.${name}`, { ...params, ...(held && { date: dashedTradeDate(held) }) })
  const hint = (phase: OfficialMoneyFlowHint['phase'], label: string, nextUpdateAtMs: number | null = null) => {
    return { phase, label, title: t('platformUi.moneyFlow.title'), nextUpdateAtMs }
  }
  const suffix = held ? 'WithDate' : ''

  // Both are YYYYMMDD texts, whose order is that of time. The search starts tomorrow because
  // today's figures are already held, even if they came before 19:00.
  if (held >= today) return hint('current', text('updated'), nextOfficialUpdate(nowMs, 1)?.updateAtMs ?? null)
  // From 19:00 on a trading day without its figures there is no time to count down to, so the hint
  // carries none.
  if (isCnTradingDay(nowMs) && nowMs >= updateTimeOn(zonedDay(nowMs, BEIJING_TIME_ZONE))) {
    return hint('waiting', text(`waitingToday${suffix}`))
  }
  const next = nextOfficialUpdate(nowMs, 0)
  if (!next) return hint('next-trading-day', text('nextTradingDay', { hour: UPDATE_HOUR }))
  const countdown = formatUpdateCountdown(next.updateAtMs, nowMs)
  // On a Saturday with Friday's figures the next update falls on a later day, so the label names
  // that day beside the countdown.
  if (next.tradeDate === today) {
    return hint('countdown', text(`countdownToday${suffix}`, { countdown }), next.updateAtMs)
  }
  const label = t('platformUi.moneyFlow.countdownNextDay', { date: dashedTradeDate(next.tradeDate), countdown })
  return hint('next-trading-day', label, next.updateAtMs)
}

/** How long a panel waits before it asks for newer figures. */
export function officialMoneyFlowRefreshDelayMs(tradeDate: string | null | undefined, nowMs = Date.now()): number {
  // The phase is looked at first, since `waiting` has no update time either and would otherwise
  // get the slower fallback.
  const { phase, nextUpdateAtMs } = officialMoneyFlowHintState(tradeDate, nowMs)
  if (phase === 'waiting') return REFRESH_MS.waiting
  if (nextUpdateAtMs === null) return REFRESH_MS.fallback
  // At 18:59:50 on a trading day without its figures this gives 10 s + 5 s = 15 s.
  return Math.max(REFRESH_MS.least, nextUpdateAtMs - nowMs + REFRESH_MS.grace)
}

function updateTimeOn(day: number): number {
  return instantOnDay(day, UPDATE_HOUR * 60, BEIJING_TIME_ZONE)
}
