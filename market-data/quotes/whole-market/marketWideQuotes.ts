// The quotes of a whole market in one read. The mainland's has stocks, funds and indices, but no futures.
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { QUOTE_SNAPSHOT_MARKETS } from '#packages/core/markets/edition.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { parseQuoteV3 } from '#packages/core/wire/parseQuotes.ts'
import type { MarketQuoteSnapshot, QuoteV3 } from '#packages/core/wire/quotes.ts'
import { getDataKlineJson } from '#services/data/dataKlineClient.ts'

/**
 * Counted from the arrival of the reply, not from the time of its quotes.
 */
const PLANE_LIFETIME_MS = 15_000

/**
 * A missing volume or turnover is stored as 0 and cannot be told from a real zero. A missing
 * change stays null.
 */
interface OverlayItem {
  changePercent: number | null
  last: number
  preClose: number | null
  volume: number
  turnoverAmount: number
  tsMs: number
}

interface QuoteOverlay {
  /** By lower-case identifier. A code would not do: 000001 is a stock and an index. */
  items: Map<string, OverlayItem>
  /** Null when the coverage is complete. */
  degradedReason: string | null
  coverage: ReturnType<typeof coverageOf>
}

interface SnapshotPlane {
  /** The quotes, by identifier in lower case. */
  quotes: ReadonlyMap<string, QuoteV3>
  /**
   * `asOfMs` is the time the snapshot itself states, while `loadedAt` comes from the local clock
   * and decides how long the plane is kept.
   */
  asOfMs: number
  loadedAt: number
}

let plane: SnapshotPlane | undefined
/**
 * Set only while a read is running, so that callers who come meanwhile share it.
 */
let planeUnderWay: Promise<SnapshotPlane> | undefined

onStartFresh(() => (plane = planeUnderWay = undefined))

/** One quote that breaks the contract fails the whole read. */
export async function fetchMarketWideQuoteSnapshot(market = 'CN', signal?: AbortSignal): Promise<MarketQuoteSnapshot> {
  // Refused before any request is made. Only a market from the set gets into the address below.
  if (!QUOTE_SNAPSHOT_MARKETS.has(market)) {
    throw new Error(`Market quote snapshot is not available for market ${market} in this edition`)
  }
  const reply = fieldsOf(await getDataKlineJson(`${DATA_ROUTES.marketQuotes}?market=${market}`, signal))
  // The position is part of the label, so an error can name the quote that broke the contract.
  const quotes = listOf(reply['quotes']).map((quote, index) => parseQuoteV3(quote, `snapshot.quotes[${index}]`))
  // A field that is missing or no number reads as 0, and a negative one is raised to 0.
  const read = (field: string) => Math.max(0, numberOrNull(reply[field]) ?? 0)
  // The raw reply is spread first so that the checked fields replace its own. A `quoteCount` of 0
  // gives way to the number of quotes parsed.
  return {
    ...reply,
    market,
    asOfMs: read('asOfMs'),
    universeCount: read('universeCount'),
    updatedCount: read('updatedCount'),
    quoteCount: read('quoteCount') || quotes.length,
    quotes,
  }
}

/** The last price and change of every mainland instrument. It never rejects: a failure is its `degradedReason`. */
export async function buildCnQuoteOverlay({
  market = 'CN',
  signal,
}: { market?: string; signal?: AbortSignal } = {}): Promise<QuoteOverlay> {
  // Declared outside the `try` because the failure result returns it as well.
  const items = new Map<string, OverlayItem>()
  try {
    const code = upperText(market)
    if (code !== 'CN' || !QUOTE_SNAPSHOT_MARKETS.has(code)) {
      // Thrown inside the `try`, so the caller receives it as `degradedReason` and not as a
      // rejection.
      throw new Error(`Shared quote snapshot is not available for market ${code}`)
    }
    const snapshot = await fetchMarketWideQuoteSnapshot(code, signal)
    for (const quote of snapshot.quotes) {
      // A quote without a positive last price is left out. The overlay then has fewer items than
      // the universe and reports incomplete coverage.
      if (quote.last !== null && quote.last > 0)
        items.set(quote.instrumentId.toLowerCase(), toOverlayItem(quote, quote.last))
    }
    const coverage = coverageOf(items, snapshot)
    const gap = `Market Data V3 overlay coverage incomplete (${coverage.knownChangeCount}/${coverage.catalogCount})`
    return { items, coverage, degradedReason: coverage.complete ? null : gap }
  } catch (error) {
    const reason = isAbortError(error) ? 'Market Data V3 overlay aborted' : messageOf(error)
    // Coverage without a snapshot is all zeros and never complete. The fixed text serves an error
    // whose message is empty.
    return { items, coverage: coverageOf(items), degradedReason: reason || 'Market Data V3 overlay unavailable' }
  }
}

/** The mainland snapshot as lists fall back to it: kept for a while, and loaded once for all who ask meanwhile. */
export async function loadCnSnapshotPlane(): Promise<SnapshotPlane> {
  // An edition without the mainland gets an empty plane, with no request and nothing cached.
  if (!QUOTE_SNAPSHOT_MARKETS.has('CN')) return { quotes: new Map(), asOfMs: 0, loadedAt: 0 }
  if (plane && Date.now() - plane.loadedAt < PLANE_LIFETIME_MS) return plane
  // Cleared on success and on failure, so a failed read is not handed to later callers. Those
  // already waiting do get its rejection, unlike with `buildCnQuoteOverlay`.
  planeUnderWay ??= readPlane().finally(() => (planeUnderWay = undefined))
  return planeUnderWay
}

async function readPlane(): Promise<SnapshotPlane> {
  // Takes no abort signal, since several callers may wait for the same read. The plane is replaced
  // only once the whole snapshot has been parsed.
  const { quotes, asOfMs } = await fetchMarketWideQuoteSnapshot()
  plane = {
    quotes: new Map(quotes.map((quote) => [quote.instrumentId.toLowerCase(), quote])),
    asOfMs,
    loadedAt: Date.now(),
  }
  return plane
}

function toOverlayItem({ previousClose, volume, turnover, asOfMs }: QuoteV3, last: number): OverlayItem {
  // A previous close of 0 counts as unknown, which also keeps the division below from yielding
  // infinity. With 10 before and 11 now, the change is 10 %.
  const preClose = previousClose !== null && previousClose > 0 ? previousClose : null
  return {
    changePercent: preClose === null ? null : ((last - preClose) / preClose) * 100,
    last,
    preClose,
    volume: volume ?? 0,
    turnoverAmount: turnover ?? 0,
    tsMs: asOfMs,
  }
}

function coverageOf(items: ReadonlyMap<string, OverlayItem>, snapshot?: MarketQuoteSnapshot) {
  const { universeCount = 0, updatedCount = 0, quotes = [] } = snapshot ?? {}
  const knownChangeCount = [...items.values()].filter(({ changePercent }) => changePercent !== null).length
  // The larger of the two, not their sum, since one instrument can be both not updated and not
  // ready. With 5000 in the universe, 4990 updated and 4 quotes not ready, the result is 10.
  const degradedQuoteCount = Math.max(
    universeCount - updatedCount,
    quotes.filter(({ state }) => state !== 'ready').length,
  )
  // Two quotes with the same identifier share one item, so `items.size` can fall short even when
  // the number of quotes is right.
  const hasAll = [quotes.length, items.size, knownChangeCount].every((count) => count === universeCount)
  // An empty universe would match all three counts at 0, so `complete` also asks for at least one
  // instrument. The single batch stands for the one request that reads the whole market.
  return {
    catalogCount: universeCount,
    requestedCount: universeCount,
    resolvedCount: universeCount,
    quoteCount: quotes.length,
    knownChangeCount,
    completedBatchCount: snapshot ? 1 : 0,
    totalBatchCount: snapshot ? 1 : 0,
    resolutionFailureCount: Math.max(0, universeCount - quotes.length),
    permissionDeniedCount: 0,
    degradedQuoteCount,
    complete: universeCount > 0 && hasAll && degradedQuoteCount === 0,
  }
}
