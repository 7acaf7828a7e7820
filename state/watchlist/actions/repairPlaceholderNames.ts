// An item that was added by its code alone has that code for a name. The catalogue or the reference data know better.
import { searchUniverse } from '#market-data/instruments/searchUniverse.ts'
import { queryReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { beforeFirstDot } from '#packages/core/markets/codes/splitSuffix.ts'
import { watchlistApi } from '#state/watchlist/server/watchlistApi.ts'
import type { WatchlistEdit } from '#state/watchlist/WatchlistEdit.ts'
import { hasPlaceholderName, mergeWatchlistItemMetadata, watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'

/**
 * Six digits and a suffix of two or three capitals: `600000.SH` passes, while `00700.HK` has only
 * five digits and is never looked up.
 */
const REFERENCE_CODE = /^\d{6}\.[A-Z]{2,3}$/
const FUND_CODE = /^(?:5\d{5}\.SH|1[56]\d{4}\.SZ)$/
/**
 * The suffix matters: `000300.SH` is an index, but `000001.SZ` isn't matched and keeps the item's
 * own type.
 */
const INDEX_CODE = /^(?:000\d{3}\.SH|399\d{3}\.SZ)$/
const REFERENCE_TABLES: Partial<Record<string, string>> = {
  etf: 'fund_basic',
  index: 'index_basic',
  stock: 'stock_basic',
}

const log = createLogger('Watchlist')

/**
 * Lookups run one after another, while the writes they lead to overlap and are awaited together at
 * the end. A failed lookup or write is logged and doesn't stop the other items.
 */
export async function repairPlaceholderNames(edit: WatchlistEdit, items: readonly StockInfo[]): Promise<void> {
  const writes: Promise<unknown>[] = []
  for (const item of items) {
    const symbol = watchlistEntryKey(item)
    const found = await repairPlaceholderName(item).catch((error) =>
      log.warn(`自选股占位名称修复查询失败（${symbol}）:`, messageOf(error)),
    )
    // Each lookup takes time, so the session is checked after it. Writes already started are still
    // awaited after the break.
    if (!edit.isCurrent) break
    // The search is by object identity: an item removed or replaced during the lookup gives -1 and
    // is skipped, so newer data isn't overwritten.
    const order = edit.state.watchlist.indexOf(item)
    if (!found || order < 0) continue
    const stock = mergeWatchlistItemMetadata(item, found)
    edit.update(symbol, { stock })
    // Both outcomes become booleans, so one rejection can't hide the results of the rest.
    writes.push(
      watchlistApi.add(stock, undefined, order).then(
        () => true,
        () => false,
      ),
    )
  }
  const failed = (await Promise.all(writes)).filter((isWritten) => !isWritten).length
  if (failed > 0) log.warn(`自选股占位名称修复回写失败 ${failed}/${writes.length} 条`)
}

async function repairPlaceholderName(item: StockInfo): Promise<StockInfo | undefined> {
  const symbol = watchlistEntryKey(item)
  const query = { keyword: beforeFirstDot(symbol), market: item.market }
  // The first search is narrowed by the item's type; the second drops the type, in case it is
  // wrong, and takes more results. Only an exact symbol with a real name counts, and the reference
  // data is asked last.
  for (const narrowing of [{ assetType: item.type, limit: 8 }, { limit: 12 }]) {
    const { items } = await searchUniverse({ ...query, ...narrowing })
    const match = items.find((candidate) => watchlistEntryKey(candidate) === symbol)
    if (match && !hasPlaceholderName(match)) return match
  }
  return confirmByReferenceData(item)
}

/** Returns a mainland instrument as the reference data names it. */
export async function confirmByReferenceData(item: StockInfo): Promise<StockInfo | undefined> {
  const symbol = watchlistEntryKey(item)
  if (!REFERENCE_CODE.test(symbol)) return undefined
  // The code's pattern outranks the stored type: `510300.SH` saved as a stock is looked up as an
  // ETF.
  const type = FUND_CODE.test(symbol) ? 'etf' : INDEX_CODE.test(symbol) ? 'index' : item.type
  const table = REFERENCE_TABLES[type]
  // A type without a table skips the query and leaves `row` undefined. The item then has no name
  // to offer, and the placeholder check at the end decides whether anything is returned.
  const [row] = table ? await queryReferenceDataset(table, { ts_code: symbol }) : []
  const found = normalizeStockInfo(
    { code: symbol, name: row?.['name'], market: item.market, type },
    { codeStyle: 'preserve' },
  )
  return found && !hasPlaceholderName(found) ? found : undefined
}
