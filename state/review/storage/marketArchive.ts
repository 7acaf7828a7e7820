/*
 * Brings the day maps of a market, objects keyed by date, from an unknown stored value into typed
 * form, joins two sets of them and cuts them to the newest dates. The names taken from `NO_DAYS`
 * drive each of these steps, so a map that is missing there is neither read, joined nor trimmed.
 * The results are new objects, and the arguments stay unchanged.
 */
import { fieldsOf, isJsonObject } from '#packages/core/records/readFields.ts'
import { NOTE_KEYS, type ReviewNotes } from '#packages/core/review/records/ReviewDay.ts'
import { normalizeReviewWorkflow } from '#packages/core/review/records/ReviewWorkflow.ts'
import { isReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { NO_DAYS, type MarketArchive, type MarketDays } from '#state/review/ReviewState.ts'

/** So many dates of each market stay on an account's device. The service keeps all. */
const REVIEW_DATE_RETENTION = 120

const MAP_NAMES = Object.keys(NO_DAYS) as (keyof MarketDays)[]

export function normalizeMarketArchive(value: unknown): MarketArchive {
  const archive: MarketArchive = {}
  for (const [market, entry] of Object.entries(fieldsOf(value))) {
    const { reviewDate, notesDate } = fieldsOf(entry)
    // An entry without a review date is dropped together with its days, while a missing notes date
    // only falls back to the review date.
    if (!isReviewMarket(market) || typeof reviewDate !== 'string' || !reviewDate) continue
    archive[market] = {
      ...readMarketDays(fieldsOf(entry)),
      reviewDate,
      notesDate: typeof notesDate === 'string' && notesDate ? notesDate : reviewDate,
    }
  }
  return archive
}

/** Leaves out the older dates, except those of which the service has still to be told something. */
export function withNewestDates(days: MarketDays, owedDates: readonly string[]): MarketDays {
  const trimmed = { ...days }
  for (const name of MAP_NAMES) Object.assign(trimmed, { [name]: newestDatesOf(days[name], owedDates) })
  return trimmed
}

/**
 * A map that is absent or not an object becomes empty. Notes and workflows are then read day by
 * day; the days of the other maps keep their stored form.
 */
export function readMarketDays(value: Record<string, unknown>): MarketDays {
  const maps = MAP_NAMES.map((name) => [name, isJsonObject(value[name]) ? value[name] : {}])
  const days = Object.fromEntries(maps) as MarketDays
  return {
    ...days,
    notesByDate: readEach(days.notesByDate, readNotes),
    workflowByDate: readEach(days.workflowByDate, normalizeReviewWorkflow),
  }
}

/**
 * Picks the day maps out of a wider state by name. The maps are shared with that state, not
 * copied.
 */
export function marketDaysOf(state: MarketDays): MarketDays {
  return Object.fromEntries(MAP_NAMES.map((name) => [name, state[name]])) as unknown as MarketDays
}

/** The dates of both. Where both have one, the later days hold. */
export function joinMarketDays(days: MarketDays, later: MarketDays): MarketDays {
  const maps = MAP_NAMES.map((name) => [name, { ...days[name], ...later[name] }])
  return Object.fromEntries(maps) as MarketDays
}

function readEach<Day>(byDate: Record<string, unknown>, read: (stored: unknown) => Day): Record<string, Day> {
  return Object.fromEntries(Object.entries(byDate).map(([date, stored]) => [date, read(stored)]))
}

/** Earlier versions may have stored only some of a day's notes. */
function readNotes(stored: unknown): ReviewNotes {
  const notes = fieldsOf(stored)
  const textOf = (text: unknown) => (typeof text === 'string' ? text : '')
  return Object.fromEntries(NOTE_KEYS.map((key) => [key, textOf(notes[key])])) as ReviewNotes
}

function newestDatesOf(byDate: object, owedDates: readonly string[]): object {
  const dates = Object.keys(byDate)
  if (dates.length <= REVIEW_DATE_RETENTION) return byDate
  // Sorting as text gives the order of time because the dates are written like 2026-03-02. With
  // 130 dates of which the oldest is owed, 121 stay. An owed date that the map lacks adds nothing.
  const kept = new Set([...dates.toSorted().slice(-REVIEW_DATE_RETENTION), ...owedDates])
  return Object.fromEntries(Object.entries(byDate).filter(([date]) => kept.has(date)))
}
