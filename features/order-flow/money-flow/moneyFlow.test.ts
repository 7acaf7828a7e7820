/*
 * Pins down the figures and dates behind the money flow panel: the update hint with its refresh
 * delay, the split by order size, the main net amount, day labels and streaks. The cases call
 * plain functions with fixed times and rows, so no component is rendered.
 */
import { beforeEach, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { mainNetOf } from '#market-data/reference/trading/tradingStatistics.ts'
import { dayLabel, flowStreak, moneyFlowBuckets } from './moneyFlowFigures.ts'
import { officialMoneyFlowHintState, officialMoneyFlowRefreshDelayMs } from './officialMoneyFlow.ts'
import type { MoneyFlowRow } from './useMoneyFlowSeries.ts'

/**
 * Takes the day and time in March 2026 at UTC+8, so the cases don't depend on the time zone of the
 * machine.
 */
const at = (time: string) => Date.parse(`2026-03-${time}+08:00`)

// The expected labels are English, so the language is set before each test.
beforeEach(() => speak('en'))

// The delay runs to 19:00 plus five seconds: from 18:59:30 that is 30 s + 5 s = 35,000 ms. While
// figures are overdue it is one minute. 7 March is a Saturday, so the wait goes on to Monday, 55
// hours later.
test.each([
  ['03T18:59:30', '2026-03-02', 'countdown', 'As of 2026-03-02 · next update in 00:00:30', 35_000],
  ['03T19:00:00', '20260302', 'waiting', "As of 2026-03-02. Today's figures are on their way.", 60_000],
  ['03T19:00:00', '2026-3-2', 'waiting', "Today's figures are on their way", 60_000],
  ['03T20:00:00', '2026-03-03', 'current', 'As of 2026-03-03', 23 * 3_600_000 + 5000],
  ['07T12:00:00', '20260306', 'next-trading-day', 'Next update 2026-03-09, in 2 d 07:00:00', 55 * 3_600_000 + 5000],
] as const)('on %s, figures of %s are %s', (time, tradeDate, phase, label, delayMs) => {
  expect(officialMoneyFlowHintState(tradeDate, at(time))).toMatchObject({ phase, label })
  expect(officialMoneyFlowRefreshDelayMs(tradeDate, at(time))).toBe(delayMs)
})

test('an order size with an unknown side is left out', () => {
  const row = { tradeDate: '20260303', buyElgAmount: 5, sellElgAmount: null, buyLgAmount: 2, sellLgAmount: 1 }
  expect(moneyFlowBuckets(row as unknown as MoneyFlowRow).map(({ key }) => key)).not.toContain('superLarge')
  expect(moneyFlowBuckets({ ...row, buyMdAmount: null, buySmAmount: null } as unknown as MoneyFlowRow)).toEqual([
    { key: 'large', label: 'Large', buyAmount: 2, sellAmount: 1 },
  ])
})

// 5 + 2 bought less 8 + 1 sold gives -2, so netMfAmount plays no part. One unknown side makes the
// whole net unknown.
test('the main force trades by large and very large orders', () => {
  const row = { buyElgAmount: 5, sellElgAmount: 8, buyLgAmount: 2, sellLgAmount: 1, netMfAmount: 40 }
  const unknown = { ...row, sellLgAmount: null }
  expect([row, unknown].map(mainNetOf)).toEqual([-2, null])
})

// Streaks read from the newest day on and stop where the sign changes; a single day is no streak
// and gives 0.
test('dates and runs of days', () => {
  expect(['2026-03-05', '20260305', '260305'].map(dayLabel)).toEqual(['03-05', '03-05', '60305'])
  expect([[3, 1, -2], [-3, -1], [3, -1], [null], []].map(flowStreak)).toEqual([2, -2, 0, 0, 0])
})
