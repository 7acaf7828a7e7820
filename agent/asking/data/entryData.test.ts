/*
 * Checks three things about the data that goes with a question: how it is cut to the byte budget,
 * how labels name it, and in which time zone its times are read. The cases sit close to the limits
 * in `fitEntryData`, so a change of a limit or of the cutting order shows up here.
 */
import { beforeEach, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { attachedEntryOf } from '#packages/core/agent/entryChecks.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import { agentDateText, agentTimeZoneFor, chartDayZone, dayBoundaryTimeZone, instrumentTimeZone } from './agentTimes.ts'
import { entryAttachedLabel, entryDataLabel, entrySceneBadge } from './entryTexts.ts'
import { fitEntryData } from './fitEntryData.ts'

/**
 * Rows are numbered from 1, so row `n` has index `n - 1`. The note sets the size of each row.
 */
const rows = (count: number, note = '') => Array.from({ length: count }, (_, index) => ({ n: index + 1, note }))
const numbersOf = (data: EntryData | undefined) => {
  const kept = fieldsOf(data?.['trades'])['rows'] as { n: number }[] | undefined
  return kept && [kept[0]?.n, kept.at(-1)?.n]
}

beforeEach(() => speak('en'))

// At most 60 rows stay, then 20, then 8, then none. For trade 50, at index 49, the window starts
// at 49 - 30 = 19 and keeps 20 to 79. Near the end it stops at index 40, which gives 41 to 100.
// With notes of 500 characters, 60 rows are too many, so the 20 around trade 50 remain: 40 to 59.
test.each([
  { name: 'a short list', count: 100, focusN: undefined, keeps: [41, 100] },
  { name: 'a trade in the middle', count: 100, focusN: 50, keeps: [20, 79] },
  { name: 'a trade near the end', count: 100, focusN: 95, keeps: [41, 100] },
  { name: 'long rows', count: 100, focusN: 50, note: 'x'.repeat(500), keeps: [40, 59] },
  { name: 'longer rows', count: 100, focusN: undefined, note: 'x'.repeat(1000), keeps: [93, 100] },
  { name: 'rows that never fit', count: 100, focusN: undefined, note: 'x'.repeat(3000), keeps: undefined },
])('a backtest keeps the trades around the question: $name', ({ count, focusN, note, keeps }) => {
  const data: EntryData = { kind: 'backtest', trades: { total: count, rows: rows(count, note), focusN } }
  const fitted = fitEntryData(data)!
  // The given data must still hold all its rows, because only a copy may be cut.
  expect({ kept: numbersOf(fitted), given: numbersOf(data) }).toEqual({ kept: keeps, given: [1, count] })
  expect(attachedEntryOf(fitted)).toEqual({ kind: 'backtest', truncated: true })
})

// Details shrink to two before the warnings go, and stay cut even though dropping the warnings
// alone would have sufficed. The Chinese source has 20,000 characters but takes three bytes for
// each, about 60,000, which is over the limit of 49,152 bytes.
test.each<{ name: string; data: EntryData; fits: unknown }>([
  {
    name: 'what says least goes first',
    data: { kind: 'backtest', zeroTrade: { details: ['a', 'b', 'c'] }, warnings: ['x'.repeat(13_000)] },
    fits: { kind: 'backtest', zeroTrade: { details: ['a', 'b'] }, truncated: true },
  },
  { name: 'a script without its source says nothing', data: { kind: 'script', script: {} }, fits: undefined },
  {
    name: 'a script of another kind can lose its source',
    data: { kind: 'optimization', script: { title: 'a', source: '涨'.repeat(20_000) }, top: [1, 2, 3, 4] },
    fits: { kind: 'optimization', script: { title: 'a' }, top: [1, 2, 3, 4], truncated: true },
  },
  {
    name: 'a source is not counted',
    data: { kind: 'script', script: { source: 'x'.repeat(15_000) } },
    fits: { kind: 'script', script: { source: 'x'.repeat(15_000) } },
  },
  { name: 'other kinds are never cut', data: { kind: 'news', title: 'x'.repeat(13_000) }, fits: undefined },
])('$name', ({ data, fits }) => {
  expect(fitEntryData(data)).toEqual(fits)
})

test('labels show other people’s words on one line', () => {
  // The line break and the direction mark collapse into one space. Of the 24 characters kept, `a b
  // ` takes four, which leaves 20 times `c`.
  const title = ' a\n\u202Eb '.padEnd(40, 'c')
  expect({
    news: entryDataLabel({ kind: 'news', title }),
    backtest: entryDataLabel({ kind: 'backtest', symbol: { code: 'BTC' }, interval: '1h' }),
    attached: entryAttachedLabel({ kind: 'research_card', instrumentId: 'cn.stock.sse.600519', truncated: true }),
    badge: entrySceneBadge('orderflow.depth'),
    noBadge: entrySceneBadge('chart'),
  }).toEqual({
    news: `News · a b ${'c'.repeat(20)}…`,
    backtest: 'Backtest result · BTC · 1h',
    attached: 'Attached: Research data · 600519 · trimmed',
    badge: 'Order flow',
    noBadge: null,
  })
})

test('times about an instrument are read from its own clock only where readers expect it', () => {
  // 15:00 UTC is midnight of 5 March in Tokyo but 23:00 in Beijing, so the day boundary is found
  // in Tokyo's zone. A minute later no zone has midnight, and Beijing is the fallback.
  const tokyoMidnight = Date.UTC(2024, 2, 4, 15)
  expect({
    hongKong: agentTimeZoneFor('global.hk-stock.00700'),
    hongKongIndex: chartDayZone('global.hk-index.hsi'),
    tokyo: agentTimeZoneFor(' GLOBAL.JP-stock.7203'),
    india: agentTimeZoneFor('global.in-stock.tcs'),
    us: [agentTimeZoneFor('global.us-stock.aapl'), instrumentTimeZone('us.stock.aapl')],
    boundary: dayBoundaryTimeZone(tokyoMidnight, ['global.jp-stock.7203']),
    noBoundary: dayBoundaryTimeZone(tokyoMidnight + 1000 * 60, ['global.jp-stock.7203']),
    date: agentDateText(tokyoMidnight, 'Asia/Tokyo'),
  }).toEqual({
    hongKong: 'Asia/Shanghai',
    hongKongIndex: 'Asia/Shanghai',
    tokyo: 'Asia/Tokyo',
    india: 'Asia/Shanghai',
    us: ['Asia/Shanghai', 'UTC'],
    boundary: 'Asia/Tokyo',
    noBoundary: 'Asia/Shanghai',
    date: '2024-03-05',
  })
})
