/*
 * Checks when a lagging series is loaded anew, first by the selection alone, then with the running
 * timer. The selection tests pass one state through successive rounds, since lag, cooldown and
 * budget are remembered between them, while the quote stands still.
 */
import { expect, onTestFinished, test } from 'vitest'
import { openCharts, sessionOf } from '#market-data/charts/charts.testing.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import { beijing, pass } from '#market-data/dataService.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { barAt, usStock } from '#state/workspace/workspace.testing.ts'
import { selectTailAuditTriggers, startTailAudit, type AuditedItem, type TailAuditState } from './tailAudit.ts'

const QUOTED_AT = beijing('03-03 10:00:00')

function lagging(code: string, minutes: number, timeframe = '1m'): AuditedItem {
  const candles = [barAt(QUOTED_AT - minutes * MINUTE_MS)]
  return { chartId: code, symbol: usStock(code), timeframe, candles, loading: false }
}

/** Returns the codes that are reloaded in each round that reloads any, by the round's minute. */
function audit(items: AuditedItem[], rounds: number, replayMode = false): Record<number, string> {
  const state: TailAuditState = new Map()
  const round = { roundIntervalMs: MINUTE_MS, resolveQuoteTimestamp: () => QUOTED_AT, replayMode }
  const reloads = Array.from({ length: rounds }, (_, minute) => {
    const triggers = selectTailAuditTriggers(items, state, { ...round, now: minute * MINUTE_MS })
    return [minute, triggers.map(({ symbol }) => symbol.code).join()] as const
  })
  return Object.fromEntries(reloads.filter(([, codes]) => codes))
}

test('a series that stays behind is reloaded after a round, then with pauses, and within its budget', () => {
  // Minute 0 only notes the lag, and minute 1 exceeds the 48 seconds required. The cooldown of
  // three minutes leads to 4 and 7, which spends the budget. At 31 the first reload leaves the
  // 30-minute window and the lag is noted afresh, so 32 reloads. Both charts share one key, hence
  // a single A.
  expect(audit([lagging('A', 10), lagging('A', 10)], 33)).toEqual({ 1: 'A', 4: 'A', 7: 'A', 32: 'A' })
})

test('the most lagging series go first, two in a round', () => {
  expect(audit([lagging('A', 10), lagging('B', 30), lagging('C', 20)], 3)).toEqual({ 1: 'B,C', 2: 'A' })
})

test('a small lag, a loading chart and a replay cause no reload', () => {
  // Four minutes is under the floor of five, and 100 minutes is under two bars of an hour.
  expect(audit([lagging('A', 4), lagging('B', 100, '1h'), { ...lagging('C', 30), loading: true }], 3)).toEqual({})
  expect(audit([lagging('A', 30)], 3, true)).toEqual({})
})

test('a chart that has lost its last hour while the market is closed gets it back', async () => {
  await openCharts({ nowMs: beijing('03-03 20:00:07') })
  onTestFinished(startTailAudit())
  const { candles } = sessionOf()
  chartSnapshotStore.commitSnapshot('chart-0', candles.slice(0, -60))
  // The first round notes the lag and the second reloads. The extra second leaves time for the
  // bars to arrive.
  await pass(2 * MINUTE_MS + 1000)
  expect(sessionOf().candles.at(-1)).toEqual(candles.at(-1))
})
