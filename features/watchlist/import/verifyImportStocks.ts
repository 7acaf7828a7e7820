// Only the catalogue confirms an instrument, since one that it does not know would be a row without data.
import { resolveLookups } from '#market-data/instruments/catalogClient.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import { instrumentLookupOf } from '#market-data/instruments/instrumentLookup.ts'
import { findRegisteredInstrument } from '#market-data/instruments/instrumentRegistry.ts'
import { searchUniverse } from '#market-data/instruments/searchUniverse.ts'
import { isInstrumentUnsupported } from '#market-data/instruments/sources/isInstrumentUnsupported.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { confirmByReferenceData } from '#state/watchlist/actions/repairPlaceholderNames.ts'
import { hasPlaceholderName } from '#state/watchlist/watchlistItems.ts'
import { US_STOCK_NAMES } from './usStockNames.ts'

const SEARCH_ROWS = 12

export interface ImportVerification {
  /** The instrument as it will be added. */
  stock: StockInfo
  verified: boolean
  reason?: 'not-found' | 'catalog-unavailable'
}

type Resolutions = Awaited<ReturnType<typeof resolveLookups>>

const log = createLogger('WatchlistImport')
/** Holds verified results only, so that a failure is asked about again. */
const importVerificationCache = new Map<string, ImportVerification>()

onStartFresh(() => importVerificationCache.clear())

/** Asks about all instruments in one request. It never rejects, and answers in the order of its input. */
export function verifyImportStocks(stocks: readonly StockInfo[], signal?: AbortSignal): Promise<ImportVerification[]> {
  const unknown = stocks.filter((stock) => !importVerificationCache.has(cacheKeyOf(stock)))
  const resolutions = resolveLookups([...new Set(unknown.flatMap(lookupsOf))], signal)
  return Promise.all(
    stocks.map(
      async (stock) => importVerificationCache.get(cacheKeyOf(stock)) ?? verifyImportStock(stock, resolutions, signal),
    ),
  )
}

async function verifyImportStock(
  parsed: StockInfo,
  resolutions: Promise<Resolutions>,
  signal?: AbortSignal,
): Promise<ImportVerification> {
  try {
    const listed = await findListing(parsed, await resolutions, signal)
    if (!listed) return { stock: parsed, verified: false, reason: 'not-found' }
    const result = { stock: hasPlaceholderName(listed) ? await withName(listed) : listed, verified: true }
    importVerificationCache.set(cacheKeyOf(parsed), result)
    return result
  } catch (failure) {
    if (!signal?.aborted) log.debug(`${parsed.code} could not be verified.`, failure)
    return { stock: parsed, verified: false, reason: 'catalog-unavailable' }
  }
}

/**
 * A spelling may also name an instrument of another market, one that no longer trades, or one for which the edition has no
 * data. None of them counts.
 */
async function findListing(
  parsed: StockInfo,
  resolutions: Resolutions,
  signal?: AbortSignal,
): Promise<StockInfo | undefined> {
  for (const lookup of lookupsOf(parsed)) {
    const row = findRegisteredInstrument(resolutions.get(lookup)?.instrumentId)
    const listed = row && row.status !== 'inactive' ? catalogInstrumentToStockInfo(row) : null
    if (listed?.market === parsed.market && !isInstrumentUnsupported(listed)) return listed
  }
  if (resolutions.get(instrumentLookupOf(parsed))?.status !== 'ambiguous') return undefined
  const { items } = await searchUniverse(
    { keyword: parsed.code, market: parsed.market, limit: SEARCH_ROWS, pickerOnly: true },
    signal,
  )
  return items.find((item) => toQualifiedCode(item) === toQualifiedCode(parsed))
}

async function withName(stock: StockInfo): Promise<StockInfo> {
  const [zh, en] = (stock.market === 'US' && US_STOCK_NAMES[stock.code]) || []
  const name = byEdition({ cn: zh, global: en }) ?? (await confirmByReferenceData(stock))?.name
  return name ? { ...stock, name } : stock
}

function lookupsOf(stock: StockInfo): string[] {
  return [instrumentLookupOf(stock), ...(stock.aliases ?? [])]
}

function cacheKeyOf(stock: StockInfo): string {
  return `${lookupsOf(stock).join()}:${stock.type}`
}
