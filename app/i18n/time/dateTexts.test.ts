/*
 * Checks relative, localized and short dates against a fixed present, with English as the language
 * unless a call names another.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { describeDateTime, formatDate, formatRelativeTime, formatShortDateTime } from './dateTexts.ts'

/**
 * Built in the machine's zone, like the date that `formatRelativeTime` falls back to, so 31 days
 * earlier is 4 February wherever the test runs.
 */
const NOW = new Date(2026, 2, 7, 9, 5).getTime()

beforeEach(async () => {
  await speak('en')
  // Without fake timers, this replaces only the date; timeouts still run.
  vi.setSystemTime(NOW)
})
afterEach(() => vi.useRealTimers())

test.each([
  [NOW + DAY_MS, 'Just now'],
  [NOW - 59 * MINUTE_MS, '59 min ago'],
  [new Date(NOW - 61 * MINUTE_MS).toISOString(), '1 h ago'],
  [NOW - 29 * DAY_MS, '29 d ago'],
  [NOW - 31 * DAY_MS, '02/04/2026'],
  ['soon', ''],
])('the time since %s reads "%s"', (time, text) => {
  expect(formatRelativeTime(time)).toBe(text)
})

test('a date follows the language and the zone that are asked for', () => {
  const time = Date.UTC(2026, 2, 6, 16, 0)
  expect(formatDate(time, 'dateTime', { locale: 'zh-CN', timeZone: 'Asia/Shanghai' })).toBe('2026/03/07 00:00')
  expect(formatDate(time, 'dateTime', { locale: 'zh-CN', timeZone: 'UTC' })).toBe('2026/03/06 16:00')
  expect(formatDate('', 'date', { fallback: '--' })).toBe('--')
})

// 22:16Z is 06:16 of the next day in Beijing. 15:59Z on 31 December is 23:59 there, one minute
// short of the new year, so 2025 is named.
test("a short date is in the edition's zone, and names its year only when that is another one", () => {
  const time = '2026-03-06T22:16Z'
  expect(formatShortDateTime(time, { autoYear: true })).toBe('03-07 06:16')
  expect(describeDateTime(time)).toBe('Beijing time 03/07/2026, 06:16')
  expect(formatShortDateTime('2025-12-31T15:59Z', { autoYear: true })).toBe('2025-12-31 23:59')
  expect(formatShortDateTime(null, { fallback: '--' })).toBe('--')
})
