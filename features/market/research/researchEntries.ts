// What a research card tells the agent when the user asks about it.
import {
  clipEntryText,
  isEntryNumber,
  normalizeEntryDate,
  normalizeEntryInstrumentId,
  optionalEntryNumber,
} from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'

const MAX_ITEMS = 5
const LENGTHS = { institution: 24, rating: 12, title: 80 }

interface CardSubject {
  instrumentId: string | undefined
  asOfDate?: string
}

interface Rating {
  date: string
  institution: string
  rating: string
  targetPrice?: number
}

export function financialsCardEntry({ periods, ...subject }: CardSubject & { periods?: number }): EntryData | null {
  // Zero counts. A missing, negative or fractional number is left undefined, and the card is made
  // without it.
  const isCount = Number.isInteger(periods) && periods! >= 0
  return cardOf('financials', subject, { periods: isCount ? periods : undefined })
}

export function valuationCardEntry({
  pe,
  pb,
  peTtm,
  ...subject
}: CardSubject & Record<'pe' | 'pb' | 'peTtm', unknown>): EntryData | null {
  // Both pe and pb must be valid, or the whole valuation is left undefined. A bad peTtm costs only
  // itself.
  const valuation =
    isEntryNumber(pe) && isEntryNumber(pb) ? withoutUndefined({ pe, pb, peTtm: optionalEntryNumber(peTtm) }) : undefined
  return cardOf('valuation', subject, { valuation })
}

export function ratingsCardEntry({ ratings, ...subject }: CardSubject & { ratings: readonly Rating[] }) {
  const kept = ratings.flatMap(({ date, institution, rating, targetPrice }) => {
    const item = {
      date: normalizeEntryDate(date),
      institution: clipEntryText(institution, LENGTHS.institution),
      rating: clipEntryText(rating, LENGTHS.rating),
      targetPrice: optionalEntryNumber(targetPrice),
    }
    // Judged after normalizing and clipping: a rating needs its date, institution and rating, but
    // no target price. The empty array makes flatMap drop the item.
    return item.date && item.institution && item.rating ? [withoutUndefined(item)] : []
  })
  // The limit applies after the unusable ones are gone: of seven ratings with two dropped, all
  // five others are sent.
  return cardOf('ratings', subject, { ratings: firstOf(kept) })
}

export function eventsCardEntry({
  events,
  ...subject
}: CardSubject & { events: readonly { date: string; title: string }[] }) {
  const kept = events.flatMap((event) => {
    const item = { date: normalizeEntryDate(event.date), title: clipEntryText(event.title, LENGTHS.title) }
    return item.date && item.title ? [item] : []
  })
  return cardOf('events', subject, { events: firstOf(kept) })
}

function firstOf<Item>(items: readonly Item[]): Item[] | undefined {
  // Takes the first ones in the order given, without sorting, so the caller decides which survive.
  // An empty list becomes undefined, not an empty field.
  return items.length > 0 ? items.slice(0, MAX_ITEMS) : undefined
}

/** Null for an instrument without a valid id, since the agent could not tell what the card is about. */
function cardOf(section: string, { instrumentId, asOfDate }: CardSubject, fields: object): EntryData | null {
  const id = normalizeEntryInstrumentId(instrumentId)
  if (!id) return null
  const date = normalizeEntryDate(asOfDate)
  // The fields are spread last, so one named like a key before it would replace that key.
  return withoutUndefined({ kind: 'research_card' as const, section, instrumentId: id, asOfDate: date, ...fields })
}
