/*
 * Works out what the countdown of a chart's bar has to show at a given moment. The trading
 * schedule decides first: outside its windows the result is the wait for the next open, and inside
 * them the time to the bar's close. Replays, instruments without any identity and timeframes that
 * are not counted give the hidden countdown.
 */
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import type { SessionInstrument, SessionProfile } from '#packages/core/markets/sessions/SessionProfile.ts'
import { nextSessionOpen } from '#packages/core/markets/sessions/sessionWindows.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { formatBarRemaining, formatWaitDuration, HIDDEN_COUNTDOWN, type BarCountdown } from './BarCountdown.ts'

/** Besides the intraday ones. */
const COUNTED_TIMEFRAMES = { sessions: ['1d', '1w', '1mo'], alwaysOpen: ['1d'] }

interface CountdownInstrument extends SessionInstrument {
  timeframe: string
  isReplay?: boolean
}

/** The time until the current bar closes or, while the market is closed, until it opens. */
export function computeBarCountdown(instrument: CountdownInstrument, nowMs: number): BarCountdown {
  const { isReplay, market, symbol, code } = instrument
  if (isReplay || !(market || symbol || code)) return HIDDEN_COUNTDOWN
  const schedule = tradingScheduleOf(instrument)
  const windows = schedule.windowsOf(schedule.tradingDayOf(nowMs))
  // A window excludes its end, so at the very moment of the close the wait for the next open
  // begins.
  if (!windows.some(({ startMs, endMs }) => startMs <= nowMs && nowMs < endMs))
    return waitForOpen(schedule.profile, nowMs)

  const timeframe = normalizeTimeframe(instrument.timeframe)
  const counted = COUNTED_TIMEFRAMES[schedule.profile.is247 ? 'alwaysOpen' : 'sessions']
  // A weekly bar is counted in a market with sessions but not in one that is always open.
  if (intradayTimeframeMinutes(timeframe) === null && !counted.includes(timeframe)) return HIDDEN_COUNTDOWN
  const remainingMs = barCloseTime(instrument, timeframe, nowMs) - nowMs
  return Number.isFinite(remainingMs) ? formatBarRemaining(remainingMs) : HIDDEN_COUNTDOWN
}

function waitForOpen(profile: SessionProfile, nowMs: number): BarCountdown {
  const openMs = nextSessionOpen(profile, nowMs)
  if (openMs === undefined) return HIDDEN_COUNTDOWN
  const waitMs = openMs - nowMs
  // Days are counted by the market's own calendar: Friday 15:00 to Monday 09:30 is 66.5 hours but
  // three days.
  const waitCalendarDays = zonedDay(openMs, profile.timezone) - zonedDay(nowMs, profile.timezone)
  return { phase: 'session_wait', text: formatWaitDuration(waitMs), waitMs, waitCalendarDays }
}
