import { t } from '#app/i18n/i18n.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import type { SessionInstrument, SessionProfile } from '#packages/core/markets/sessions/SessionProfile.ts'
import { nextSessionOpen } from '#packages/core/markets/sessions/sessionWindows.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { DAY_MS, twoDigits } from '#packages/core/markets/zones/days.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'

/** The timeframes that have a countdown, in addition to all intraday ones. */
const COUNTED_TIMEFRAMES = { sessions: ['1d', '1w', '1mo'], alwaysOpen: ['1d'] }

interface CountdownInstrument extends SessionInstrument {
  timeframe: string
  isReplay?: boolean
}

/** A wait longer than this is shown in days. */
const LONG_WAIT_MS = DAY_MS

export type BarCountdown =
  | { phase: 'hidden'; text: '' }
  /** The time left in the bar; from one day on also as `barDays` and the rest as `barClock`. */
  | { phase: 'bar'; text: string; barDays?: number; barClock?: string }
  /** The market is closed. */
  | { phase: 'session_wait'; text: string; waitMs: number; waitCalendarDays: number }

const HIDDEN_COUNTDOWN: BarCountdown = { phase: 'hidden', text: '' }

/** Returns the time until the current bar closes or, while the market is closed, until it opens. */
export function computeBarCountdown(instrument: CountdownInstrument, nowMs: number): BarCountdown {
  const { isReplay, market, symbol, code } = instrument
  if (isReplay || !(market || symbol || code)) return HIDDEN_COUNTDOWN
  const schedule = tradingScheduleOf(instrument)
  const windows = schedule.windowsOf(schedule.tradingDayOf(nowMs))
  if (!windows.some(({ startMs, endMs }) => startMs <= nowMs && nowMs < endMs))
    return waitForOpen(schedule.profile, nowMs)

  const timeframe = normalizeTimeframe(instrument.timeframe)
  const counted = COUNTED_TIMEFRAMES[schedule.profile.is247 ? 'alwaysOpen' : 'sessions']
  if (intradayTimeframeMinutes(timeframe) === null && !counted.includes(timeframe)) return HIDDEN_COUNTDOWN
  const remainingMs = barCloseTime(instrument, timeframe, nowMs) - nowMs
  return Number.isFinite(remainingMs) ? formatBarRemaining(remainingMs) : HIDDEN_COUNTDOWN
}

/**
 * Returns the countdown in the interface language, or the empty text when it is hidden. With `isShort`, the wait for the
 * market to open is the time alone.
 */
export function formatBarCountdownText(countdown: BarCountdown, { isShort = false } = {}): string {
  if (countdown.phase === 'bar' && countdown.barDays && countdown.barClock) {
    return t('chartUi.chartShell.countdownDaysClock', { days: countdown.barDays, clock: countdown.barClock })
  }
  if (countdown.phase !== 'session_wait') return countdown.text
  const { waitMs, waitCalendarDays: days, text: time } = countdown
  if (waitMs > LONG_WAIT_MS && days >= 1)
    return t(`chartUi.chartShell.${isShort ? 'countdownDays' : 'countdownOpensInDays'}`, { days })
  return isShort ? time : t('chartUi.chartShell.countdownOpensIn', { time })
}

function waitForOpen(profile: SessionProfile, nowMs: number): BarCountdown {
  const openMs = nextSessionOpen(profile, nowMs)
  if (openMs === undefined) return HIDDEN_COUNTDOWN
  const waitMs = openMs - nowMs
  const waitCalendarDays = zonedDay(openMs, profile.timezone) - zonedDay(nowMs, profile.timezone)
  return { phase: 'session_wait', text: formatWaitDuration(waitMs), waitMs, waitCalendarDays }
}

function formatBarRemaining(remainingMs: number): BarCountdown {
  const barDays = Math.floor(remainingMs / DAY_MS)
  if (barDays < 1) return { phase: 'bar', text: formatWaitDuration(remainingMs) }
  const barClock = clockParts(remainingMs % DAY_MS)
    .map(twoDigits)
    .join(':')
  return { phase: 'bar', text: `${barDays}天 ${barClock}`, barDays, barClock }
}

/** Formats a duration as "04:05" or "3:04:05". */
function formatWaitDuration(durationMs: number): string {
  const [hours, minutes, seconds] = clockParts(durationMs)
  return `${hours > 0 ? `${hours}:` : ''}${twoDigits(minutes)}:${twoDigits(seconds)}`
}

function clockParts(durationMs: number): [hours: number, minutes: number, seconds: number] {
  const seconds = Math.max(0, Math.floor(durationMs / 1000))
  return [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
}
