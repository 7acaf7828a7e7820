/*
 * Turns the figures of a trade into short display texts: returns, multiples of the risk and
 * holding times. Missing numbers come back as a placeholder, so callers can join the results
 * without checking them first.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { formatTrainingPercent, trimDecimal } from '#features/training/archive/trainingFormat.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { MISSING_NUMBER, type MaybeNumber } from '#packages/core/numbers/decimals.ts'

/** Between facts of one line. */
export const FACT_SEPARATOR = ' · '

/**
 * Case matters only for m and M: minutes against months.
 */
const DURATIONS: Record<string, string> = {
  s: 'durationSeconds',
  m: 'durationMinutes',
  h: 'durationHours',
  H: 'durationHours',
  d: 'durationDays',
  D: 'durationDays',
  w: 'durationWeeks',
  W: 'durationWeeks',
  mo: 'durationMonths',
  M: 'durationMonths',
}

export function formatRoundReturn(rate: MaybeNumber, signed = true): string {
  const text = formatTrainingPercent(rate)
  return signed ? text : text.replace(/^\+/, '')
}

/** A result in multiples of what the trade risked. */
export function formatRMultiple(value: MaybeNumber, signed = true): string {
  if (!isFiniteNumber(value)) return MISSING_NUMBER
  const size = trimDecimal(Math.abs(value))
  // The sign is added after rounding, so a tiny loss reads 0R and not −0R.
  if (size === '0') return '0R'
  return `${value < 0 ? '−' : signed ? '+' : ''}${size}R`
}

/** How long so many bars of a timeframe last. */
export function formatHoldingDuration(bars: MaybeNumber, timeframe: string, t: Translate): string {
  // Without a match the list is empty, count stays undefined and the dash below is returned.
  const [, count, unit = ''] = /^(?:custom_)?(\d+)(s|m|h|d|w|mo|H|D|W|M)$/.exec(normalizeTimeframe(timeframe)) ?? []
  if (!isFiniteNumber(bars) || bars <= 0 || !count) return '—'
  // For 15m, 3 bars give durationMinutes with a count of 45.
  return t(`miscUi.training.dock.${DURATIONS[unit]}`, { count: Number((bars * Number(count)).toFixed(1)) })
}
