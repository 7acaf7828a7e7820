/*
 * Reads closed bars for a backtest, starting with the newest page and putting each older page in
 * front, until the count, the target time or the full history is met, the service has no more, or
 * the page limit is reached. The pages' metadata is then merged into one record, where the worst
 * page speaks for the series. The record is kept beside the returned array, not in it, and is
 * found by the array's identity. A caller must therefore hand `backtestMetaOf` the very list it
 * received.
 */
import { t } from '#app/i18n/i18n.ts'
import { timeframeClassOf, type TimeframeClass } from '#market-data/bars/options.ts'
import type { BarsPage, CandlePageMeta } from '#market-data/bars/pages/BarsPage.ts'
import { buildCandleRequest, type PriceAdjustment } from '#market-data/bars/pages/CandleRequest.ts'
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { qualityRank } from '#packages/core/quotes/isNewerQuote.ts'
import { MAX_BARS_PER_PAGE } from '#packages/core/wire/bars.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { degradedReasonOf } from './candleQuality.ts'
import { checkedInstrument, checkSeriesStatus, closedBarsOf, readPage } from './candleReads.ts'

const DEFAULT_COUNTS: Record<TimeframeClass, number> = { intraday: 5000, daily: 2500, weekly: 1000, longer: 500 }
const DEFAULT_MAX_PAGES = 20

/**
 * The position in this list is the badness that the merge compares, so the order matters. A state
 * missing from the list would get index -1 and count as better than 'not_needed'.
 */
const BACKFILL_STATES_BEST_FIRST: CandlePageMeta['backfillState'][] = [
  'not_needed',
  'completed',
  'in_progress',
  'queued',
  'rate_limited',
  'upstream_incomplete',
  'unsupported',
  'unavailable',
  'failed',
]

export interface BacktestOptions {
  adjust?: PriceAdjustment | undefined
  prepost?: boolean | undefined
  countBack?: number | undefined
  /**
   * Includes the first page, which is read even when this is 0 or less.
   */
  maxPages?: number
  /** Reads back until a bar starts at or before this time. */
  targetStartTime?: number | undefined
  fullHistory?: boolean | undefined
}

type BackfillField = 'backfillState' | 'backfillScope' | 'backfillReason' | 'backfillTriggered' | 'retryAfterMs'
type MergedField = BackfillField | 'seriesQuality' | 'completeThrough' | 'adjustDegraded' | 'includesSessionData'

export interface BacktestSeriesMeta extends Partial<Pick<CandlePageMeta, MergedField | 'seriesRevision' | 'asOfMs'>> {
  dataPlane: 'backtest_closed'
  adjustment: PriceAdjustment
  requestedCountBack: number
  loadedCount: number
  fullHistory: boolean
  /** Older bars remain, or the target is not reached. */
  hasMore: boolean
  /** The series is shorter than asked for. */
  truncated: boolean
  /** The service has no older bars. A target that is not reached then lies before the instrument's history. */
  reachedOldestBar?: true
  degradedReason?: string
  nextTime?: number
  nextCursor: null
  targetStartTime?: number
  targetCovered?: boolean
}

const log = createLogger('MarketDataFacade')

/**
 * Weak keys let a record go together with its list.
 */
const metaBySeries = new WeakMap<readonly Candle[], BacktestSeriesMeta>()

/** Returns the record of a list that `fetchBacktestCandles` has returned. A copy of the list has none. */
export function backtestMetaOf(candles: readonly Candle[]): BacktestSeriesMeta | undefined {
  return metaBySeries.get(candles)
}

/** Closed bars, read page by page back in time. The list is empty when the instrument lacks the timeframe. */
export async function fetchBacktestCandles(
  symbol: StockInfo,
  timeframe: string,
  signal?: AbortSignal,
  options: BacktestOptions = {},
): Promise<Candle[]> {
  const stock = checkedInstrument(symbol, signal)
  if (!isTimeframeSupported(stock, timeframe)) {
    log.warn(`[回测] ${stock.code} 不支持 ${timeframe} 周期`)
    return []
  }
  const { prepost, fullHistory = false, adjust = useChartPreferencesStore.getState().klineAdjust } = options
  // Rounding up keeps the count at 1 or more: 0.2 becomes 1. A count of 0 would make
  // `slice(-count)` below return the whole list.
  const count = Math.ceil(positiveOrNone(options.countBack) ?? DEFAULT_COUNTS[timeframeClassOf(timeframe)])
  const maxPages = Math.max(1, options.maxPages ?? DEFAULT_MAX_PAGES)
  const target = positiveOrNone(options.targetStartTime)
  // Where more than the count is wanted, the count must not keep the pages small.
  const pageSize = fullHistory || target ? MAX_BARS_PER_PAGE : count
  const pageOptions = { adjust, prepost, dataPlane: 'backtest_closed' } as const
  const failureLine = `[回测] ${stock.code}/${timeframe} 数据请求失败:`

  const pages: BarsPage[] = []
  let candles: Candle[] = []
  // Without a target there is nothing to cover. With one, an empty list counts as Infinity and so
  // leaves it uncovered.
  const isTargetCovered = () => !target || (candles[0]?.time ?? Infinity) <= target
  // Needs at least one page read. The count applies beside a target too: with a count of 2500 and
  // the target covered after 1000 bars, reading goes on while the service has more.
  const needsMore = () => pages.at(-1)!.hasMore && (fullHistory || !isTargetCovered() || candles.length < count)
  // Changes `pages` and `candles` together and returns how many closed bars the page added. A
  // failed page rejects the whole call, so the bars of earlier pages are not returned on their
  // own.
  const readOlder = async (to: number | undefined) => {
    const request = buildCandleRequest(stock, timeframe, pageSize, signal, { ...pageOptions, to })
    const mode = to ? 'history_page' : 'first_page'
    const page = await readPage(request, mode, failureLine, t('dataUi.market.backtestFailed'))
    const bars = closedBarsOf(page, request)
    checkSeriesStatus(page.meta, bars.length)
    pages.push(page)
    candles = bars.concat(candles)
    return bars.length
  }

  await readOlder(undefined)
  while (needsMore() && pages.length < maxPages) {
    // When the pages so far held no closed bar, the service's own `nextTime` is the only way
    // further back.
    const cursor = candles[0]?.time ?? pages.at(-1)!.nextTime
    // An older page without closed bars ends the loop even if it claims more, since the next
    // request would otherwise start from the same first bar again.
    if (!cursor || (await readOlder(cursor)) === 0) break
  }
  // True only when the page limit ended the reading, not an empty page or the end of the history.
  const wasStopped = pages.length >= maxPages && needsMore()
  const { hasMore, nextTime } = pages.at(-1)!
  // Pages can add up to more than was asked for: two of 300 bars with a count of 500 leave the
  // newest 500. `slice` makes a new array, so the record has to be attached after this step.
  if (!fullHistory && !target) candles = candles.slice(-count)

  const targetCovered = isTargetCovered()
  // The merged fields are spread first, so that those set here win.
  metaBySeries.set(candles, {
    ...mergeBacktestPageMeta(pages.map(({ meta }) => meta)),
    dataPlane: 'backtest_closed',
    adjustment: adjust,
    requestedCountBack: count,
    loadedCount: candles.length,
    fullHistory,
    hasMore: hasMore || !targetCovered,
    truncated: !targetCovered || (fullHistory && hasMore) || (!target && candles.length < count && wasStopped),
    ...(!hasMore && { reachedOldestBar: true }),
    ...(nextTime && { nextTime }),
    nextCursor: null,
    ...(target && { targetStartTime: target, targetCovered }),
  })
  return candles
}

/** The worst quality and the worst backfill state of any page count for the whole series. */
function mergeBacktestPageMeta(metas: CandlePageMeta[]): Partial<BacktestSeriesMeta> {
  // A tie keeps the earlier entry, which is the newer page. `reduce` has no start value and would
  // throw on an empty list, but one page has been read by then.
  const worstBy = (badness: (meta: CandlePageMeta) => number) =>
    metas.reduce((worst, meta) => (badness(meta) > badness(worst) ? meta : worst))
  // State, scope and reason come from the same page, so that the reason explains the state it
  // stands beside.
  const { backfillState, backfillScope, backfillReason } = worstBy((meta) =>
    BACKFILL_STATES_BEST_FIRST.indexOf(meta.backfillState),
  )
  // A page without a delay counts as -1, so the longest wait wins: none, 500 and 2000 give 2000,
  // and an explicit 0 still beats none.
  const { retryAfterMs } = worstBy((meta) => meta.retryAfterMs ?? -1)
  const degradedReason = [...new Set(metas.map(degradedReasonOf))].filter(Boolean).join('；')
  return {
    seriesRevision: metas[0]!.seriesRevision,
    asOfMs: metas[0]!.asOfMs,
    seriesQuality: worstBy((meta) => -qualityRank(meta.seriesQuality)).seriesQuality,
    completeThrough: Math.max(...metas.map((meta) => meta.completeThrough)),
    backfillState,
    backfillScope,
    ...(backfillReason && { backfillReason }),
    ...(retryAfterMs !== undefined && { retryAfterMs }),
    ...(metas.some((meta) => meta.adjustDegraded) && { adjustDegraded: true }),
    ...(metas.some((meta) => meta.backfillTriggered) && { backfillTriggered: true }),
    ...(metas.some((meta) => meta.includesSessionData) && { includesSessionData: true }),
    ...(degradedReason && { degradedReason }),
  }
}

/**
 * Zero, negative and non-finite values count as not given, so a count falls back to its default
 * and a target is dropped.
 */
function positiveOrNone(value: number | undefined): number | undefined {
  return isFiniteNumber(value) && value > 0 ? value : undefined
}
