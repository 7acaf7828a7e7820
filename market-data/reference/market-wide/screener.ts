// The screener's figures of every listed share, for the daily review and the agent.
import { toScreenerSnapshot } from '#market-data/quotes/whole-market/screenerRows.ts'
import { fetchReferenceDataset, queryReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

type Snapshot = ReturnType<typeof toScreenerSnapshot>
type ScreenerRow = Snapshot['items'][number]

/**
 * A screener row under the app's own names: symbol gives way to code, the market is the normalized
 * one, and a missing listDate or roe is null.
 */
export type ScreenerItem = Omit<ScreenerRow, 'symbol' | 'market' | 'listDate'> &
  Pick<StockInfo, 'code' | 'name' | 'market'> & { listDate: string | null; roe: number | null }

/** The rows of a trade date, or of the latest settled one, with what is known about their completeness. */
export async function fetchScreenerDataset(tradeDate?: string): Promise<Snapshot> {
  const rows = tradeDate ? await fetchReferenceDataset('screener', tradeDate) : await queryReferenceDataset('screener')
  // Without a requested date, the first row's date stands for the whole list. The ?. covers an
  // answer without rows.
  return toScreenerSnapshot({ rows, tradeDate: tradeDate ?? trimmedText(rows[0]?.['trade_date']) })
}

export async function fetchScreenerRows(): Promise<ScreenerItem[]> {
  return normalizeScreenerItems((await fetchScreenerDataset()).items)
}

/** Rows that name no instrument are left out. */
export function normalizeScreenerItems(rows: readonly object[]): ScreenerItem[] {
  // The cast only names the shape and checks nothing. Rows for which toScreenerItem returns
  // undefined vanish in flatMap.
  return rows.flatMap((row) => toScreenerItem(row as ScreenerRow) ?? [])
}

export function toScreenerItem(row: ScreenerRow): ScreenerItem | undefined {
  // Taking these four out keeps their raw values from reaching the result through the figures.
  const { symbol, name, market, listDate, ...figures } = row
  // displaySymbol, tqsdkSymbol and roe are looked up by name here, apart from the typed fields.
  const given = fieldsOf(row)
  const stock = normalizeStockInfo(
    {
      code: symbol,
      displaySymbol: given['displaySymbol'],
      tqsdkSymbol: given['tqsdkSymbol'],
      name: name || symbol,
      market,
      type: 'stock',
    },
    { codeStyle: 'compact' },
  )
  // Without a recognized instrument there is no code to file the figures under.
  if (!stock) return undefined
  // The figures come first, so the trimmed sector and industry replace the raw ones.
  return {
    ...figures,
    code: stock.code,
    name: stock.name,
    market: stock.market,
    sector: trimmedText(row.sector),
    industry: trimmedText(row.industry),
    listDate: listDate ?? null,
    roe: numberOrNull(given['roe']),
  }
}
