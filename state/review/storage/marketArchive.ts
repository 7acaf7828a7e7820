import { isReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { fieldsOf, isJsonObject } from '#packages/core/records/readFields.ts'
import { NO_DAYS, type MarketArchive, type MarketArchiveEntry, type MarketDays } from '#state/review/ReviewState.ts'

/** So many dates of each market stay on this device. The service keeps all. */
const REVIEW_DATE_RETENTION = 120

const MAP_NAMES = Object.keys(NO_DAYS) as (keyof MarketDays)[]

const persistedForms = new WeakMap<MarketArchive, MarketArchive>()

export function normalizeMarketArchive(value: unknown): MarketArchive {
  const archive: MarketArchive = {}
  for (const [market, entry] of Object.entries(fieldsOf(value))) {
    const { reviewDate, notesDate } = fieldsOf(entry)
    if (!isReviewMarket(market) || typeof reviewDate !== 'string' || !reviewDate) continue
    archive[market] = {
      ...readMarketDays(fieldsOf(entry)),
      reviewDate,
      notesDate: typeof notesDate === 'string' && notesDate ? notesDate : reviewDate,
    }
  }
  return archive
}

/** The archive with the newest dates only. It is worked out once for each archive. */
export function persistedMarketArchive(archive: MarketArchive): MarketArchive {
  let persisted = persistedForms.get(archive)
  if (!persisted) {
    const entries = Object.entries(archive).map(([market, entry]) => [market, withNewestDates(entry)] as const)
    persisted = Object.fromEntries(entries) as MarketArchive
    persistedForms.set(archive, persisted)
  }
  return persisted
}

export function withNewestDates<Days extends MarketDays | MarketArchiveEntry>(days: Days): Days {
  const trimmed = { ...days }
  for (const name of MAP_NAMES) Object.assign(trimmed, { [name]: newestDatesOf(days[name]) })
  return trimmed
}

export function readMarketDays(value: Record<string, unknown>): MarketDays {
  const maps = MAP_NAMES.map((name) => [name, isJsonObject(value[name]) ? value[name] : {}])
  return Object.fromEntries(maps) as MarketDays
}

export function marketDaysOf(state: MarketDays): MarketDays {
  return Object.fromEntries(MAP_NAMES.map((name) => [name, state[name]])) as unknown as MarketDays
}

/** The dates of both. Where both have one, the later days hold. */
export function joinMarketDays(days: MarketDays, later: MarketDays): MarketDays {
  const maps = MAP_NAMES.map((name) => [name, { ...days[name], ...later[name] }])
  return Object.fromEntries(maps) as MarketDays
}

function newestDatesOf(byDate: object): object {
  const dates = Object.keys(byDate)
  if (dates.length <= REVIEW_DATE_RETENTION) return byDate
  const kept = new Set(dates.toSorted().slice(-REVIEW_DATE_RETENTION))
  return Object.fromEntries(Object.entries(byDate).filter(([date]) => kept.has(date)))
}
