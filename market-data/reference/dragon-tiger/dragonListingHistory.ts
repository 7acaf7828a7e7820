// When a stock was on the dragon-tiger list. Chart and panels share one copy for each stock.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isCnTradingDay } from '#packages/core/markets/calendars/tradingDays.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { dashedTradeDate, tradeDateKeyOfTime } from '#packages/core/markets/zones/tradeDates.ts'
import type { Quality } from '#packages/core/wire/bars.ts'
import type { DragonBoardEntry } from '#packages/core/wire/dragonTiger.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { supportsChipData } from '#market-data/reference/companies/coverage.ts'
import { toTsCode } from '#market-data/reference/toTsCode.ts'
import { isExternalFeedSymbol } from '#state/workspace/externalFeeds.ts'
import { fetchDragonSubjectHistory } from './dragonClient.ts'

/** The list of the day comes out once, in the evening. */
const FRESH_MS = 10 * MINUTE_MS
const DEFAULT_RANGE_DAYS = 365

export interface DragonListingHistory {
  subjectId: string
  rangeDays: number
  /** The first and the last date of the range, YYYY-MM-DD, like all dates here. */
  from: string
  to: string
  quality: Quality
  /** One entry for each day on which the stock was listed, newest first. */
  items: DragonBoardEntry[]
  /** How many days of the range have their list. */
  coveredDays: number
  missingDates: string[]
  fetchedAt: number
}

interface CachedHistory {
  value?: DragonListingHistory
  inFlight?: Promise<DragonListingHistory> | undefined
}

const log = createLogger('DragonList')
const histories = new Map<string, CachedHistory>()
const listeners = new Map<string, Listeners<[]>>()

onStartFresh(() => {
  histories.clear()
  listeners.clear()
})

/** Only A-share companies have one, and the question of a drill is none. */
export function dragonStockSubjectId(stock: StockInfo | null | undefined): string | undefined {
  return stock && !isExternalFeedSymbol(stock) && supportsChipData(stock) ? toTsCode(stock) : undefined
}

/** Answers from the copy at hand while that is fresh. It rejects when the history can't be read. */
export function loadDragonListingHistory(subjectId: string): Promise<DragonListingHistory> {
  const key = `${currentUserId() ?? ''} ${subjectId}`
  const cached = histories.get(key) ?? {}
  histories.set(key, cached)
  if (cached.inFlight) return cached.inFlight
  if (cached.value && Date.now() - cached.value.fetchedAt < FRESH_MS) return Promise.resolve(cached.value)

  cached.inFlight = fetchHistory(subjectId)
    .finally(() => (cached.inFlight = undefined))
    .then((history) => {
      const isRefresh = cached.value !== undefined
      cached.value = history
      if (isRefresh) listeners.get(subjectId)?.emit()
      return history
    })
  return cached.inFlight
}

/** Calls back whenever a history has been loaded again. The first load is what its caller waits for. */
export function subscribeDragonStockHistory(subjectId: string, onRefresh: () => void): Release {
  const own = listeners.get(subjectId) ?? new Listeners<[]>('dragon history', log)
  listeners.set(subjectId, own)
  return own.add(onRefresh)
}

/** The days whose lists the service lacks. That of today is no gap before it has come out. */
export function dragonMissingDates(history: DragonListingHistory): string[] {
  const today = todayInChina()
  return history.missingDates.filter((date) => date !== today)
}

export function isDragonTodayPending({ missingDates }: DragonListingHistory): boolean {
  return isCnTradingDay() && missingDates.includes(todayInChina())
}

function todayInChina(): string {
  return dashedTradeDate(tradeDateKeyOfTime(Date.now()))
}

async function fetchHistory(subjectId: string): Promise<DragonListingHistory> {
  const { data, meta } = await fetchDragonSubjectHistory('stock', subjectId, { range: DEFAULT_RANGE_DAYS })
  const { items, range, coverage } = data
  return {
    subjectId,
    rangeDays: range.rangeDays ?? DEFAULT_RANGE_DAYS,
    from: range.from,
    to: range.to,
    quality: meta.quality,
    items: items.toSorted((a, b) => (a.asOf < b.asOf ? 1 : -1)),
    coveredDays: coverage.coveredDates.length,
    missingDates: coverage.missingDates,
    fetchedAt: Date.now(),
  }
}
