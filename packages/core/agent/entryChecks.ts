// The checks of what a screen tells of the object that a question is about. Page and service make the same ones.
import { normalizeInstrumentId } from '#packages/core/instruments/instrumentId.ts'
import type { InstrumentId } from '#packages/core/instruments/StockInfo.ts'
import { dateKeyOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { cutText, trimmedText } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { AttachedEntry } from './Turn.ts'
import type { EntryData } from './TurnRequest.ts'

const INSTRUMENT_ID = /^[\w-]+(?:\.[\w:()+@/-]+)+$/
const MAX_INSTRUMENT_ID_LENGTH = 191
const TIME_OF_DAY = /(?<=^\d{4}-\d{2}-\d{2})[T ].*$/
const MAX_COUNT = 1_000_000
/** The end of the year 9999. */
const LATEST_TIME_MS = Date.UTC(10_000, 0)

/** The trimmed text, cut to a length in Unicode code points. Empty when nothing is left. */
export function clipEntryText(value: unknown, maxLength: number): string {
  return cutText(trimmedText(value), maxLength).trim()
}

export function normalizeEntryInstrumentId(value: unknown): InstrumentId | undefined {
  const id = normalizeInstrumentId(value)
  return id.length <= MAX_INSTRUMENT_ID_LENGTH && INSTRUMENT_ID.test(id) ? id : undefined
}

export function normalizeEntryTimeMs(value: unknown): number | undefined {
  return Number.isSafeInteger(value) && Number(value) > 0 && Number(value) < LATEST_TIME_MS ? Number(value) : undefined
}

/** "2024-03-05", from that form with or without a time, or from "20240305". Only for days that the calendar has. */
export function normalizeEntryDate(value: unknown): string | undefined {
  const day = dayOfDateKey(trimmedText(value).replace(TIME_OF_DAY, ''))
  return Number.isNaN(day) ? undefined : dateKeyOfDay(day)
}

/** What a turn keeps of the data that came with its question, so that the question can say what it was about. */
export function attachedEntryOf(data: EntryData): AttachedEntry {
  const { kind, instrumentId, dataDate, date, asOfDate, trades } = data
  const { total, rows } = fieldsOf(trades)
  const lacksTrades = isFiniteNumber(total) && total > listOf(rows).length
  return withoutUndefined({
    kind,
    instrumentId: normalizeEntryInstrumentId(instrumentId),
    dataDate: normalizeEntryDate(dataDate ?? date ?? asOfDate),
    truncated: data['truncated'] === true || lacksTrades || undefined,
  })
}

export function normalizeEntryCount(value: unknown): number {
  return isFiniteNumber(value) ? Math.min(MAX_COUNT, Math.max(0, Math.floor(value))) : 0
}

export const isEntryNumber = isFiniteNumber

export function optionalEntryNumber(value: unknown): number | undefined {
  return isFiniteNumber(value) ? value : undefined
}

export function roundEntryNumber(value: number, decimals: number): number {
  return Number(value.toFixed(decimals))
}
