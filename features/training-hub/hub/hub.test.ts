/*
 * Checks the hub's texts and calculations without rendering: grouping by day, the line about a
 * place on the board, trade and time texts, and the performance curve. English is set before each
 * test, as the expected strings are English.
 */
import { beforeEach, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { t } from '#app/i18n/i18n.ts'
import { parseBoardMe, parseSessionList } from '#features/training-hub/model/hubModel.ts'
import { elapsedText, formatBoardRankLine, periodStatsText } from './hubTexts.ts'
import { buildCurve, curveDrawdown } from './performanceCurve.ts'
import { groupByDay } from './SessionRecordsList.tsx'

beforeEach(() => speak('en'))

test('records of the same date in two years are two days, and what still runs comes first', () => {
  const ended = (id: string, day: string) => ({ id, finishedAt: Date.parse(`${day}T12:00:00+08:00`) })
  const items = [
    ended('a', '2024-06-18'),
    ended('b', '2024-06-17'),
    { id: 'c', status: 'active' },
    ended('d', '2023-06-18'),
  ]
  const groups = groupByDay(parseSessionList({ items }).items, t)
  expect(groups.map(({ title, records }) => [title, ...records.map(({ sessionId }) => sessionId)])).toEqual([
    ['Running', 'c'],
    ['Jun 18', 'a'],
    ['Jun 17', 'b'],
    ['Jun 18', 'd'],
  ])
})

// The second case has a podium gap that must not show, since third place is on the podium. In the
// last, a gap of 0 reads "Level with" and not "0.00% behind".
test.each([
  { me: { rank: 1, leadOverSecond: 0.02 }, line: '#1 · 2.00% ahead of #2' },
  { me: { rank: 3, gapToNext: 0.01, gapToPodium: 0.005 }, line: '#3 · 1.00% behind #2' },
  { me: { rank: 5, gapToNext: 0.01, gapToPodium: 0.035 }, line: '#5 · 1.00% behind #4 · 3.50% behind the podium' },
  { me: { rank: 5, gapToNext: 0, gapToPodium: 0.035 }, line: '#5 · Level with #4 · 3.50% behind the podium' },
])('a place reads "$line"', ({ me, line }) => {
  // The rank is set again after parsing, because a parsed rank may be missing and the formatter
  // needs a number. `true` marks the result as final, so the headline has no "for now".
  expect(formatBoardRankLine({ ...parseBoardMe('day', me)!, rank: me.rank }, true, t).text).toBe(line)
})

test('a period tells its trades, and a question its time', () => {
  const stats = { trades: 3, avgTradeReturn: 0.01, maxDrawdown: 0.04 }
  expect(periodStatsText(stats, t)).toBe('3 trades · +1.00% a trade · 4.00% drawdown')
  // 3,845,000 ms is one hour, 4 minutes and 5 seconds; from an hour on the seconds are dropped.
  expect([485_000, 3_845_000, null].map((durationMs) => elapsedText(durationMs, t))).toEqual(['8m 05s', '1h 04m', '--'])
})

test('the curve of the last questions is numbered like all of them, and a first loss counts as one', () => {
  // Three returns out of 10 questions are the last three, hence 8 to 10. The fractions are exact
  // in binary, so the sums can be compared without rounding.
  const nodes = buildCurve(
    [-0.25, 0.5, -0.125].map((equityReturn, time) => ({ time, equityReturn })),
    10,
  )
  expect(nodes.map(({ n, cumulative }) => [n, cumulative])).toEqual([
    [8, -0.25],
    [9, 0.25],
    [10, 0.125],
  ])
  // The curve starts at 0, so the first loss is already a fall of 0.25. The later one, from 0.25
  // to 0.125, is smaller.
  expect(curveDrawdown(nodes)).toBe(0.25)
})
