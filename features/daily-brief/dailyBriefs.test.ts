/*
 * Checks the rules of the brief list, its texts and the question data with plain values, without
 * rendering a component. A stub translator makes the chosen key and its values visible in the
 * result, and a small factory builds briefs whose id follows from date and session. One test sets
 * the system time, so real timers are restored after every test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { Translate } from '#app/i18n/i18n.ts'
import type { BriefSession, DailyBrief } from '#packages/core/wire/dailyBriefs.ts'
import { dailyBriefEntryData } from './askAboutBrief.ts'
import {
  defaultBriefSession,
  groupBriefsByDate,
  hasMoreBriefs,
  isNearScrollEnd,
  isRecentBrief,
  mergeBriefPages,
} from './briefList.ts'
import { briefDateLabel, briefFileName } from './briefTexts.ts'

/** Shows a text as its key and values. */
const t: Translate = (key, values = {}) => [key.split('.').at(-1), ...Object.values(values)].join(' ')

const briefOf = (briefDate: string, session: BriefSession, title = 'Map'): DailyBrief => ({
  id: `${briefDate}-${session}`,
  briefDate,
  session,
  title,
  imageUrl: '',
})

afterEach(() => void vi.useRealTimers())

// 16:30 UTC on 5 March is 00:30 on 6 March in Beijing, eight hours ahead. Seen from there 3 March
// is still recent and 2 March is not, and a date without its leading zeros is refused.
test.each([
  ['2026-03-03', true],
  ['2026-03-02', false],
  ['2026-03-09', true],
  ['today', false],
  ['2026-3-6', false],
])('whether a brief of %s is news on 6 March in Beijing, when UTC still has the day before: %s', (date, isRecent) => {
  expect(isRecentBrief(date, Date.parse('2026-03-05T16:30:00Z'))).toBe(isRecent)
})

test('briefs join their days, the newest first, and a page that repeats others adds only what is new', () => {
  const noon = briefOf('2026-03-06', 'noon')
  const close = briefOf('2026-03-05', 'close')
  // A session outside the two known ones takes the free noon place of its day.
  const odd = { ...briefOf('2026-03-05', 'noon'), session: 'evening' as BriefSession }
  expect(groupBriefsByDate([close, odd, noon])).toEqual([
    { date: '2026-03-06', noon },
    { date: '2026-03-05', close, noon: odd },
  ])
  const held = [noon, close]
  // Asks for the very same array, not an equal one: a page without news must not produce a new
  // list.
  expect(mergeBriefPages(held, [close])).toBe(held)
  expect(mergeBriefPages(held, [close, odd])).toEqual([noon, close, odd])
  expect([undefined, { items: [], page: 2, totalPages: 2 }].map(hasMoreBriefs)).toEqual([false, false])
})

test('a day opens with its close, and one without briefs with the edition that comes next', () => {
  const date = '2026-03-06'
  const openedAt = (time: string, day = {}) => {
    // A time without an offset is read in the local zone of the test run.
    vi.setSystemTime(new Date(`${date}T${time}`))
    return defaultBriefSession({ date, ...day })
  }
  expect(openedAt('15:59')).toBe('noon')
  expect(openedAt('16:00')).toBe('close')
  // A brief that exists beats the clock: noon alone wins at 20:00, and below a close wins at
  // 09:00.
  expect(openedAt('20:00', { noon: briefOf(date, 'noon') })).toBe('noon')
  expect(openedAt('09:00', { noon: briefOf(date, 'noon'), close: briefOf(date, 'close') })).toBe('close')
})

test('dates and file names are written for the reader and the disk', () => {
  expect(briefDateLabel('2026-03-06', t)).toBe('dateLabel 3 6 weekdayFri')
  expect(briefDateLabel('soon', t)).toBe('soon')
  expect(briefFileName(briefOf('2026-03-06', 'noon', ' A/B: "Map"? '), t)).toBe(
    'fileName 2026-03-06 sessionNoon AB Map',
  )
  expect(briefFileName(briefOf('2026-03-06', 'close', ':*?'), t)).toBe('fileNameNoTitle 2026-03-06 sessionClose')
})

test.each([
  { name: 'at its start', scrollLeft: 1, isNear: false },
  { name: 'before its end', scrollLeft: 950, isNear: true },
])('a row of days that only scrolls sideways, $name, asks for more: $isNear', ({ scrollLeft, isNear }) => {
  // The content is as tall as the row, so the vertical distance to the end is zero from the start
  // and must not count. Sideways the furthest scroll is 1500 - 500 = 1000, so 950 leaves 50 and 1
  // leaves 999.
  const days = { scrollHeight: 30, clientHeight: 30, scrollTop: 0, scrollWidth: 1500, clientWidth: 500, scrollLeft }
  expect(isNearScrollEnd(days as HTMLElement)).toBe(isNear)
})

test('a question takes along which brief it is about, or nothing without a date or a title', () => {
  const facts = {
    briefId: 'x'.repeat(70),
    date: '20260306',
    session: 'noon',
    titles: ['', ' Map ', 'a', 'b', 'c', 'd', 'e'],
  }
  // The id of 70 characters is cut to 64, the compact date gains its dashes, and of seven titles
  // the blank one goes and the rest ends at five.
  expect(dailyBriefEntryData(facts)).toEqual({
    kind: 'daily_brief',
    briefId: 'x'.repeat(64),
    date: '2026-03-06',
    session: 'noon',
    titles: ['Map', 'a', 'b', 'c', 'd'],
  })
  // Has the right form but is no day of the calendar.
  expect(dailyBriefEntryData({ ...facts, date: '2026-02-30' })).toBeNull()
  expect(dailyBriefEntryData({ ...facts, titles: [' '] })).toBeNull()
})
