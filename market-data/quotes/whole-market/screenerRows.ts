// The screener dataset, one row for each listed stock and day, checked at the door.
import { listingBoardOf } from '#market-data/instruments/categories/pickerCategories.ts'
import { toTradeDate } from '#market-data/reference/referenceClient.ts'
import { dayOfDateKey, isWeekend } from '#packages/core/markets/zones/days.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { fieldsOf, listOf, scalarText } from '#packages/core/records/readFields.ts'
import { trimmedText, upperText } from '#packages/core/records/trimmedText.ts'

/** A stock has no price limit on its first five trading days. */
const NEW_LISTING_DAYS = 5
const SEASONED_DAYS = NEW_LISTING_DAYS + 1

const FIGURES = [
  'pctChg',
  'peTtm',
  'pb',
  'totalMv',
  'circMv',
  'turnoverRate',
  'volumeRatio',
  'floatShare',
  'avgVolume5d',
  'dvTtm',
  'psTtm',
] as const

type Figures = Record<(typeof FIGURES)[number], number | null>

interface ScreenerRow extends Figures {
  symbol: string
  name: string
  market: string
  listingBoard: string
  sector: string
  industry: string
  /** The date is written YYYYMMDD. */
  listDate?: string
  listingTradingDays: number
  isNewListing: boolean
  /** What `pctChg` is measured against. */
  changeBasis: 'issue_price' | 'previous_close'
  close: number
}

/** The rows stand in `items` or `rows`, and what the service says about them in `meta` or beside them. */
export function toScreenerSnapshot(answer: unknown) {
  const reply = fieldsOf(answer)
  const said = { ...reply, ...fieldsOf(reply['meta']) }
  const tradeDate = readDate(reply['tradeDate'])
  const items = listOf(reply['items'] ?? reply['rows']).flatMap((row) => toScreenerRow(row, tradeDate) ?? [])
  const rowCount = items.length
  const expectedRows = Math.max(rowCount, numberOrNull(said['expectedRows']) ?? 0)
  const requiredRows = Math.max(0, numberOrNull(said['requiredRows']) ?? expectedRows)
  const evidentState = rowCount === 0 ? 'unavailable' : rowCount < requiredRows ? 'partial' : 'ready'
  return {
    items,
    tradeDate,
    meta: {
      source: said['source'] === 'mixed' ? 'mixed' : 'tushare',
      mode: 'screener',
      degraded: said['degraded'] === true,
      generatedAt: numberOrNull(said['generatedAt']) ?? Date.now(),
      expectedTradeDate: readDate(said['expectedTradeDate']) ?? tradeDate,
      state: trimmedText(said['state']) || evidentState,
      rowCount,
      expectedRows,
      requiredRows,
      coverage: expectedRows > 0 ? rowCount / expectedRows : 0,
    },
  }
}

/** Returns nothing for a row without a symbol or a close. */
export function toScreenerRow(value: unknown, tradeDate?: string): ScreenerRow | undefined {
  const row = fieldsOf(value)
  const symbol = upperText(row['symbol']) || upperText(row['displaySymbol'])
  const close = numberOrNull(row['close']) ?? 0
  if (!symbol || close <= 0) return undefined
  const listDate = readDate(row['listDate'])
  const givenDays = numberOrNull(row['listingTradingDays']) ?? NaN
  const days = Number.isInteger(givenDays) && givenDays >= 0 ? givenDays : countWeekdaysBetween(listDate, tradeDate)
  return {
    symbol,
    name: trimmedText(row['name']) || symbol,
    market: trimmedText(row['market']),
    listingBoard: trimmedText(row['listingBoard']) || listingBoardOf(symbol),
    sector: trimmedText(row['sector']),
    industry: trimmedText(row['industry']),
    listDate,
    listingTradingDays: days,
    isNewListing: days >= 1 && days <= NEW_LISTING_DAYS,
    changeBasis: days === 1 ? 'issue_price' : 'previous_close',
    close,
    ...(Object.fromEntries(FIGURES.map((name) => [name, numberOrNull(row[name])])) as Figures),
  }
}

/** Counts both dates and ignores holidays. It stops at 7, and dates that make no sense count as no new listing. */
export function countWeekdaysBetween(firstDate = '', secondDate = ''): number {
  const [first, last] = [dayOfDateKey(firstDate), dayOfDateKey(secondDate)]
  if (!(first <= last)) return SEASONED_DAYS
  let count = 0
  for (let day = first; day <= last && count <= SEASONED_DAYS; day++) if (!isWeekend(day)) count++
  return Math.max(1, count)
}

function readDate(value: unknown): string | undefined {
  const date = toTradeDate(scalarText(value) ?? '')
  return /^\d{8}$/.test(date) ? date : undefined
}
