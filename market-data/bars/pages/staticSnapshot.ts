// Pages of daily and weekly bars from the static files, for viewers who are not signed in. The files hold closed days
// only. A file never changes under its address, so each is read once.
import { countBefore } from '#market-data/bars/candleFacts.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { unlessAborted } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { adjustPrice } from '#packages/core/wire/staticBars.ts'
import { dataKlineOrigin } from '#services/data/dataKlineClient.ts'
import { aggregatePage } from './aggregateCandles.ts'
import type { BarsPage, CandlePageMeta } from './BarsPage.ts'
import type { StaticPageRequest } from './createKlinePageLoader.ts'
import {
  parseKlineHotFile,
  parseStaticBarsFile,
  parseStaticBarsManifest,
  staticSnapshotTargetFor,
  type BarLists,
  type ParsedHotFile,
} from './staticFiles.ts'

const ORIGIN = 'static-snapshot'
/**
 * The manifest names the current versions, so it is read again after a minute. The files it points
 * to are kept without a time limit.
 */
const MANIFEST_LIFETIME_MS = 60_000
/** Short, because the data service is asked next, within the same read. */
const FILE_TIMEOUT_MS = 4000
const MAX_FILES = 200
/** A year has at least so many trading days. */
const DAYS_PER_YEAR = 235
/**
 * Counts calendar days, so that the estimate also suffices for a market that trades at weekends.
 */
const MAX_DAYS_PER_WEEK = 7

/**
 * Keeps the promise and not its result, so callers that come while a file is still loading wait
 * for the same download.
 */
const files = new LruMap<string, { readAt: number; content: Promise<unknown> }>(MAX_FILES)

onStartFresh(() => files.clear())

export const staticSnapshot = {
  // An abort ends this caller's wait. The download goes on, because others may share it and it has
  // a time limit of its own.
  fetchPage: (request: StaticPageRequest) => unlessAborted(readPage(request), request.signal),
}

/**
 * Returns null where the files cannot serve the request: no target, no such market in the
 * manifest, or no usable factors for adjusted prices. Failed downloads and malformed files throw
 * instead. The files are read in the order of their dependence: the manifest gives the hot file's
 * version, and the hot file gives the hashes of the years.
 */
async function readPage(request: StaticPageRequest): Promise<BarsPage | null> {
  const target = staticSnapshotTargetFor({ instrumentId: request.instrumentId })
  if (!target) return null
  const { snapshotId } = target
  const manifestUrl = dataKlineOrigin() + DATA_ROUTES.staticManifest
  const manifest = await readFile(manifestUrl, parseStaticBarsManifest, MANIFEST_LIFETIME_MS)
  const market = manifest.markets.get(target.market)
  if (!market) return null

  // Patterns are resolved against the manifest's own address, so they may be relative to it.
  const urlOf = (path: string) => new URL(path.replace('{instrument_id}', snapshotId), manifestUrl).href
  const hotUrl = urlOf(manifest.hotPattern.replace('{version}', market.version))
  const hot = await readFile(hotUrl, (file) => parseKlineHotFile(file, snapshotId))
  if (request.adjustment !== 'raw' && (hot.adj.type === 'none' || hot.adj.degraded)) return null
  const readYear = (hash: string) =>
    readFile(urlOf(manifest.coldPattern.replace('{hash8}', hash)), (file) => parseStaticBarsFile(file, snapshotId))

  const isWeekly = request.interval === '1w'
  // The one extra bar leaves room for an incomplete oldest week, and for daily bars it supplies
  // the close before the oldest bar returned. A limit of 100 weeks asks for 101 * 7 = 707 days.
  const { days, hasMore } = await readDays(
    hot,
    readYear,
    request,
    (request.limit + 1) * (isWeekly ? MAX_DAYS_PER_WEEK : 1),
  )
  const page = { bars: days, liveCandle: null, hasMore, noData: false, nextCursor: null, meta: metaOf(request, market) }
  if (isWeekly) return aggregatePage(page, request.instrument, '1w', { countBack: request.limit, to: request.beforeMs })
  // The closes are marked before the cut, as the oldest bar kept may need the day that is cut off.
  const bars = (request.adjustment === 'raw' ? withExDividendCloses(days, hot.adj) : days).slice(-request.limit)
  // More exists if years are unread or if days already read were cut off.
  const hasOlder = hasMore || days.length > bars.length
  return { ...page, bars, hasMore: hasOlder, noData: bars.length === 0, nextTime: hasOlder ? bars[0]?.time : undefined }
}

/** Returns at least `count` days before the request's time where so many exist, reading only the years it needs. */
async function readDays(
  hot: ParsedHotFile,
  readYear: (hash: string) => Promise<BarLists>,
  request: StaticPageRequest,
  count: number,
): Promise<{ days: Candle[]; hasMore: boolean }> {
  const { beforeMs = Infinity } = request
  // A year's first bar may be stamped on the last day of the year before, in UTC.
  const unread = hot.cold.filter(([year]) => Date.UTC(year, 0, 0) < beforeMs).map(([, hash]) => hash)
  let days = toCandles(hot, hot.adj, request)
  days = days.slice(0, countBefore(days, beforeMs))
  // Reads the estimated number of years side by side and goes round again if they held too few
  // days. With 100 of 707 days at hand, 607 / 235 rounds up to 3 years, taken from the newest end.
  while (days.length < count && unread.length > 0) {
    const hashes = unread.splice(-Math.ceil((count - days.length) / DAYS_PER_YEAR))
    const older = (await Promise.all(hashes.map(readYear))).flatMap((year) => toCandles(year, hot.adj, request))
    // Older days are cut off where the known ones begin, so a day found in both a year's file and
    // the hot file appears once, with the hot file's values.
    days = older.slice(0, countBefore(older, Math.min(beforeMs, days[0]?.time ?? Infinity))).concat(days)
  }
  return { days, hasMore: unread.length > 0 }
}

function toCandles(
  lists: BarLists,
  adj: ParsedHotFile['adj'],
  { instrument, adjustment }: StaticPageRequest,
): Candle[] {
  const points = adjustment === 'raw' ? [] : adj.points
  // Forward adjustment divides by the latest factor, which leaves the newest prices as they are.
  // With factors 2 and then 4, a bar between the two points gets 2 / 4 = 0.5 and a bar after the
  // second gets 1. Backward adjustment uses 2 and 4 themselves.
  const kept = adjustment === 'qfq' ? (points.at(-1)?.[1] ?? 1) : 1
  return lists.t.map((time, i) => {
    // The last point at or before the bar counts, which relies on the points being in order of
    // time. Bars before the first point get 1.
    const factor = points.findLast(([fromMs]) => fromMs <= time)?.[1] ?? 1
    const price = (list: number[]) => adjustPrice(list[i]! / (lists.scale ?? 1), factor / kept)
    const endTime = barCloseTime(instrument, '1d', time)
    return {
      time,
      startTime: time,
      endTime,
      timeLabel: 'open',
      open: price(lists.o),
      high: price(lists.h),
      low: price(lists.l),
      close: price(lists.c),
      volume: lists.v[i]!,
      turnover: lists.a[i]!,
      ...(adjustment === 'hfq' && { adjustmentFactor: factor }),
      _factRevision: 1,
      _factState: 'final',
      _factOrigin: ORIGIN,
      _factPlane: 'history',
      _factUpdatedAt: endTime,
    }
  })
}

/** Unadjusted prices fall by what is paid out, so the first day after it counts from a close that is lowered alike. */
function withExDividendCloses(days: Candle[], { points }: ParsedHotFile['adj']): Candle[] {
  const marked = [...days]
  points.forEach(([fromMs, factor], i) => {
    // The first day at or after the point, which need not trade on the very day of the change.
    const index = countBefore(days, fromMs)
    const [before, day] = [days[index - 1], days[index]]
    // With a close of 10 and a factor that goes from 1 to 1.25, the previous close becomes 10 * 1
    // / 1.25 = 8. A point without a loaded day on both sides is passed over.
    if (before && day)
      marked[index] = { ...day, prevClose: adjustPrice(before.close, (points[i - 1]?.[1] ?? 1) / factor) }
  })
  return marked
}

/**
 * The manifest's generation time stands for all times of completeness, and is 0 if it could not be
 * read there.
 */
function metaOf(request: StaticPageRequest, { generatedAtMs }: { generatedAtMs: number }): CandlePageMeta {
  return {
    source: ORIGIN,
    mode: request.mode,
    dataPlane: request.dataPlane,
    instrumentId: request.instrumentId,
    apiVersion: 'v3',
    asOfMs: generatedAtMs,
    generatedAt: generatedAtMs,
    degraded: false,
    klineStatus: 'ok',
    readiness: 'ready',
    seriesRevision: 0,
    seriesQuality: 'complete',
    requestedAdjustment: request.requestedAdjustment,
    effectiveAdjustment: request.adjustment,
    adjustDegraded: false,
    completeThrough: generatedAtMs,
    expectedCompleteThrough: generatedAtMs,
    expectedFormingStart: 0,
    tailLagBars: 0,
    tailState: 'current',
    tailReason: '',
    historyState: 'complete',
    backfillState: 'not_needed',
    backfillScope: 'none',
  }
}

/** Callers share one read of a file. A failed read is forgotten. */
function readFile<Content>(url: string, parse: (file: unknown) => Content, lifetimeMs = Infinity): Promise<Content> {
  const known = files.get(url)
  // The age counts from the start of the download, not from its end.
  if (known && Date.now() - known.readAt < lifetimeMs) return known.content as Promise<Content>
  const content = download(url).then(parse)
  files.set(url, { readAt: Date.now(), content })
  // Covers a failed parse as well as a failed download. The caller still gets the error, as it
  // holds the promise itself and not this branch.
  content.catch(() => files.delete(url))
  return content
}

async function download(url: string): Promise<unknown> {
  const response = await fetch(url, { credentials: 'omit', signal: AbortSignal.timeout(FILE_TIMEOUT_MS) })
  if (!response.ok)
    throw new HttpError(`A static file failed to load (${response.status})`, { status: response.status })
  return response.json()
}
