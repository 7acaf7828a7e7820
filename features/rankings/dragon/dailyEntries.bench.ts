/*
 * Measures how fast `arrange` filters and sorts 100 listings, against a plain sort by net amount.
 * The listings are made and turned into views once, before the measurement, so only the arranging
 * is timed. A shared step counter moves each run on to another order and filter.
 */
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import type { DragonBoardEntry } from '#packages/core/wire/dragonTiger.ts'
import { buildDailyViewModel, DAILY_FILTERS, DAILY_SORT_KEYS } from './dailyEntries.ts'
import { arrange } from './DragonDailyView.tsx'
import { NO_LIMIT_POOL } from './useLimitPool.ts'

/**
 * The same seed gives the same number, from 0 to 1008, so that runs stay comparable: seed 1 gives
 * 7919 % 1009 = 856.
 */
const random = (seed: number) => (seed * 7919) % 1009
const seatOf = (name: string, buy: number, sell: number) => {
  const subject = { entityType: 'branch' as const, entityId: name, displayName: name, rawName: name }
  return { exalter: name, subject, buy, sell, netBuy: buy - sell }
}
const entries = Array.from({ length: 100 }, (_, i): DragonBoardEntry => {
  const symbol = `${600000 + i}.SH`
  const seats = Array.from({ length: 5 }, (_seat, j) => seatOf(`Branch ${i * j}`, random(i + j), random(i * j + 3)))
  return {
    entryId: symbol,
    position: i + 1,
    asOf: '2026-03-03',
    subject: { subjectId: symbol, symbol, displayName: symbol },
    metrics: { netBuy: random(i) - 500, pctChange: random(i + 7) / 100, amount: 1e6 },
    reason: { displayName: '日涨幅偏离值达到7%的前5只证券' },
    seatCounts: { buy: 5, sell: 5, reasons: 1 },
    buySeats: seats,
    sellSeats: seats,
  }
})
const list = {
  loading: false,
  error: null,
  quality: 'complete' as const,
  effectiveAsOf: '2026-03-03',
  entries,
  expandedEntryId: null,
  expandedDetail: null,
}
const { entries: views } = buildDailyViewModel(list as never, NO_LIMIT_POOL, (key) => key)
const watched = new Set<string>()
let step = 0

await compareSpeed({
  name: '100 listings in another order and under another filter, against sorting them by their net amounts',
  goal: 2,
  // Seven keys and nine filters share no factor, so the pairs repeat only after 63 runs, when each
  // combination has had its turn.
  subject() {
    step++
    const key = DAILY_SORT_KEYS[step % DAILY_SORT_KEYS.length]!
    return arrange(views, DAILY_FILTERS[step % DAILY_FILTERS.length]!, { key, direction: 'desc' }, watched)
  },
  baseline: () => views.toSorted((a, b) => b.list.netAmount - a.list.netAmount),
})
