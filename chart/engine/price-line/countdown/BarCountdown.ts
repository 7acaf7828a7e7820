import { t } from '#app/i18n/i18n.ts'
import { DAY_MS, twoDigits } from '#packages/core/markets/zones/days.ts'

/** A longer wait is told in days. */
const LONG_WAIT_MS = DAY_MS

export type BarCountdown =
  | { phase: 'hidden'; text: '' }
  /** The time left in the bar; from one day on also as `barDays` and the rest as `barClock`. */
  | { phase: 'bar'; text: string; barDays?: number; barClock?: string }
  /** The market is closed. */
  | { phase: 'session_wait'; text: string; waitMs: number; waitCalendarDays: number }

export const HIDDEN_COUNTDOWN: BarCountdown = { phase: 'hidden', text: '' }

export function formatBarRemaining(remainingMs: number): BarCountdown {
  const barDays = Math.floor(remainingMs / DAY_MS)
  if (barDays < 1) return { phase: 'bar', text: formatWaitDuration(remainingMs) }
  const barClock = clockParts(remainingMs % DAY_MS)
    .map(twoDigits)
    .join(':')
  return { phase: 'bar', text: `${barDays}天 ${barClock}`, barDays, barClock }
}

/** "04:05" or "3:04:05". */
export function formatWaitDuration(durationMs: number): string {
  const [hours, minutes, seconds] = clockParts(durationMs)
  return `${hours > 0 ? `${hours}:` : ''}${twoDigits(minutes)}:${twoDigits(seconds)}`
}

/** In the interface language; empty when hidden. */
export function formatBarCountdownText(countdown: BarCountdown): string {
  if (countdown.phase === 'bar' && countdown.barDays && countdown.barClock) {
    return t('chartUi.chartShell.countdownDaysClock', { days: countdown.barDays, clock: countdown.barClock })
  }
  if (countdown.phase !== 'session_wait') return countdown.text
  const { waitMs, waitCalendarDays: days } = countdown
  return waitMs > LONG_WAIT_MS && days >= 1
    ? t('chartUi.chartShell.countdownOpensInDays', { days })
    : t('chartUi.chartShell.countdownOpensIn', { time: formatWaitDuration(waitMs) })
}

function clockParts(durationMs: number): [hours: number, minutes: number, seconds: number] {
  const seconds = Math.max(0, Math.floor(durationMs / 1000))
  return [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
}
