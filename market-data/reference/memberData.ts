// What the datasets of one trade date say about each stock, by ts code. A board's detail can do without any of them,
// so a dataset that fails is logged and counts as empty.
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { fetchReferenceDataset, toTradeDate } from './referenceClient.ts'
import { mainNetOf, readMoneyFlowRow } from './trading/tradingStatistics.ts'

const MEMBER_DATA_LIFETIME_MS = 300_000

export interface DailyQuote {
  close: number | null
  pctChg: number | null
}

export interface LimitMeta {
  /** "U" is sealed at the limit up, "D" at the limit down, and "Z" touched the limit and opened again. */
  limit?: string
  limitTimes: number | null
  firstTime?: string
  /** The amount is in yuan. */
  fdAmount: number | null
  openTimes: number | null
}

export interface SeatMeta {
  northTop10?: true
  institution?: true
  hmName?: string
}

const log = createLogger('ReferenceData')

export const loadBoardDailyQuotes = cachedByDate((date) =>
  readByCode<DailyQuote>('daily', date, (row) => ({
    close: numberOrNull(row['close']),
    pctChg: numberOrNull(row['pct_chg']),
  })),
)

export const loadLimitListMeta = cachedByDate((date) =>
  readByCode<LimitMeta>('limit_list_d', date, (row) => {
    const limit = upperText(row['limit'])
    if (!limit) return null
    return {
      limit,
      limitTimes: numberOrNull(row['limit_times']),
      firstTime: trimmedText(row['first_time']),
      fdAmount: numberOrNull(row['fd_amount']),
      openTimes: numberOrNull(row['open_times']),
    }
  }),
)

/** Loads what the main force bought, less what it sold, in 万元 (10,000 yuan). */
export const loadStockMoneyFlow = cachedByDate((date) =>
  readByCode('moneyflow', date, (row) => mainNetOf(readMoneyFlowRow(row))),
)

export const loadSeatMeta = cachedByDate(async (date) => {
  const read = (dataset: string, toSeat: (row: ReferenceRow) => SeatMeta | null) =>
    readByCode(dataset, date, toSeat, '板块详情席位补齐不可用')
  const lists = await Promise.all([
    ...(hasEditionFeature('northbound') ? [read('hsgt_top10', () => ({ northTop10: true }))] : []),
    ...(hasEditionFeature('dragon-tiger')
      ? [read('top_inst', () => ({ institution: true })), read('hm_detail', toHotMoneySeat)]
      : []),
  ])
  const seats = new Map<string, SeatMeta>()
  for (const { values } of lists) for (const [code, seat] of values) seats.set(code, { ...seats.get(code), ...seat })
  return { values: seats, hasFailed: lists.some(({ hasFailed }) => hasFailed) }
})

function toHotMoneySeat(row: ReferenceRow): SeatMeta | null {
  const hmName = trimmedText(row['hm_name'])
  return hmName ? { hmName } : null
}

/** What could be read of a date. A part that is missing is asked for again next time. */
interface MemberReading<Value> {
  values: Map<string, Value>
  hasFailed: boolean
}

function cachedByDate<Value>(load: (tradeDate: string) => Promise<MemberReading<Value>>) {
  const loads = new Map<string, { fetchedAt: number; values: Promise<ReadonlyMap<string, Value>> }>()
  onStartFresh(() => loads.clear())
  return (tradeDate: string): Promise<ReadonlyMap<string, Value>> => {
    const date = toTradeDate(tradeDate)
    const cached = loads.get(date)
    if (cached && Date.now() - cached.fetchedAt < MEMBER_DATA_LIFETIME_MS) return cached.values
    const entry = {
      fetchedAt: Date.now(),
      values: load(date).then(({ values, hasFailed }) => {
        if (hasFailed && loads.get(date) === entry) loads.delete(date)
        return values
      }),
    }
    loads.set(date, entry)
    return entry.values
  }
}

/** The first row of a code for which `toValue` returns something is the one that counts. */
async function readByCode<Value>(
  dataset: string,
  date: string,
  toValue: (row: ReferenceRow) => Value | null,
  warning = '板块详情盘后补齐不可用',
): Promise<MemberReading<Value>> {
  const values = new Map<string, Value>()
  let hasFailed = false
  try {
    for (const row of await fetchReferenceDataset(dataset, date)) {
      const [code, value] = [trimmedText(row['ts_code']), toValue(row)]
      if (code && value !== null && !values.has(code)) values.set(code, value)
    }
  } catch (error) {
    hasFailed = true
    log.warn(`${dataset}/${warning}: ${date}`, error)
  }
  return { values, hasFailed }
}
