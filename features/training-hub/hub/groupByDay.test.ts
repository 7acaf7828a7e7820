/*
 * Checks that `groupByDay` separates records by their full date, though the titles show no year,
 * and puts running ones first.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { t } from '#app/i18n/i18n.ts'
import { parseSessionList } from '#features/training-hub/model/hubModel.ts'
import { groupByDay } from './SessionRecordsList.tsx'

test('records of the same date in two years are two days, and what still runs comes first', async () => {
  await speak('en')
  // Noon at +08:00 is 04:00 UTC, far enough from midnight that many time zones agree on the date.
  const ended = (id: string, day: string) => ({ id, finishedAt: Date.parse(`${day}T12:00:00+08:00`) })
  const items = [
    ended('a', '2024-06-18'),
    ended('b', '2024-06-17'),
    { id: 'c', status: 'active' },
    ended('d', '2023-06-18'),
  ]
  const groups = groupByDay(parseSessionList({ items }).items, t)
  // "Jun 18" must appear twice: grouping by title would merge a and d.
  expect(groups.map(({ title, records }) => [title, ...records.map(({ sessionId }) => sessionId)])).toEqual([
    ['Running', 'c'],
    ['Jun 18', 'a'],
    ['Jun 17', 'b'],
    ['Jun 18', 'd'],
  ])
})
