// How the columns of a reference dataset become the fields of a record.
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { calendarDateKey } from '#packages/core/markets/zones/days.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { queryReferenceDataset } from './referenceClient.ts'

type Column<Value> = (row: ReferenceRow) => Value
type Columns = Record<string, Column<unknown>>
type RecordOf<Fields extends Columns> = { [Name in keyof Fields]: ReturnType<Fields[Name]> }

const log = createLogger('ReferenceData')

export function text(column: string): Column<string> {
  return (row) => trimmedText(row[column])
}

/** The field is absent when the column is empty. */
export function optionalText(column: string): Column<string | undefined> {
  return (row) => trimmedText(row[column]) || undefined
}

/** A missing figure reads 0, so this is for columns that every row has. */
export function number(column: string): Column<number> {
  return (row) => numberOrNull(row[column]) ?? 0
}

export function nullableNumber(column: string): Column<number | null> {
  return (row) => numberOrNull(row[column])
}

/** Several nullable figures: the names of the fields, each with its column. */
export function nullableNumbers<const Names extends Record<string, string>>(names: Names) {
  const columns = Object.entries(names).map(([field, column]) => [field, nullableNumber(column)])
  return Object.fromEntries(columns) as { [Field in keyof Names]: Column<number | null> }
}

export function recordReader<Fields extends Columns>(fields: Fields): (row: ReferenceRow) => RecordOf<Fields> {
  const columns = Object.entries(fields)
  return (row) => {
    const record: Record<string, unknown> = {}
    for (const [name, read] of columns) {
      const value = read(row)
      if (value !== undefined) record[name] = value
    }
    return record as RecordOf<Fields>
  }
}

/** Reads a dataset that a screen can do without: a failure is logged, and gives no rows. */
export async function queryOrNothing(
  dataset: string,
  filters: Parameters<typeof queryReferenceDataset>[1],
  subject?: string,
): Promise<ReferenceRow[]> {
  return orNothing(queryReferenceDataset(dataset, filters), dataset, subject)
}

/** The same for a read that has begun. */
export async function orNothing<Item>(read: Promise<Item[]>, dataset: string, subject?: string): Promise<Item[]> {
  try {
    return await read
  } catch (error) {
    warnUnavailable(dataset, subject, error)
    return []
  }
}

export function warnUnavailable(dataset: string, subject: string | undefined, error: unknown): void {
  log.warn(`${dataset} 不可用${subject ? `: ${subject}` : ''}`, error)
}

export interface TradeDated {
  /** The date is written YYYYMMDD. */
  tradeDate: string
}

export function oldestFirst<Item extends TradeDated>(items: readonly Item[]): Item[] {
  return items.toSorted((a, b) => Number(a.tradeDate) - Number(b.tradeDate))
}

export function newestFirst<Item extends TradeDated>(items: readonly Item[]): Item[] {
  return items.toSorted((a, b) => Number(b.tradeDate) - Number(a.tradeDate))
}

/** Keeps the days from the start to the end, both included. A bound counts only when it is given. */
export function isWithinDates({ tradeDate }: TradeDated, startDate?: string, endDate?: string): boolean {
  return (!startDate || tradeDate >= startDate) && (!endDate || tradeDate <= endDate)
}

/** The local calendar date of so many days ago, YYYYMMDD. */
export function dateDaysAgo(days: number): string {
  const date = new Date()
  date.setDate(date.getDate() - days)
  return calendarDateKey(date.getFullYear(), date.getMonth() + 1, date.getDate()).replaceAll('-', '')
}
