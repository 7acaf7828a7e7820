/*
 * Loads one page of bars for a request, from the static files or from the data service. fetchPage
 * settles the canonical id, derives from the request what the page must contain, reads it, and
 * joins the bars where the timeframe is a custom one. That expectation is the thread through the
 * code: it gives the address, the key for sharing and the measure against which the answer is
 * parsed. The map of reads in flight is the state that calls of one loader share. Anonymous
 * viewers go through the static files first and may be refused with a login error.
 */
import { t } from '#app/i18n/i18n.ts'
import { isCanonicalInstrumentId } from '#market-data/instruments/instrumentLookup.ts'
import type { InstrumentResolver } from '#market-data/instruments/resolveInstrument.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { hasCompleteServerHistory } from '#packages/core/instruments/classifyInstrument.ts'
import { throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { sourceIntervalOf } from '#packages/core/markets/timeframes/baseTimeframeOf.ts'
import { splitCustomTimeframe } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { ANONYMOUS_INTERVALS, MAX_BARS_PER_PAGE, type BarInterval } from '#packages/core/wire/bars.ts'
import { findFirstPageTiming, timePhase } from '#services/data/firstPageTiming.ts'
import { aggregatePage } from './aggregateCandles.ts'
import { buildBarsPath, parseBarsResponseV3, type BarsPage, type PageExpectation, type PageMode } from './BarsPage.ts'
import {
  resolveEffectiveAdjustment,
  sessionInstrumentOf,
  type CandleRequest,
  type PriceAdjustment,
} from './CandleRequest.ts'

export interface StaticPageRequest extends PageExpectation {
  instrument: SessionInstrument
  signal: AbortSignal | undefined
}

interface PageLoaderDependencies {
  resolveInstrumentId: InstrumentResolver
  getJson: (path: string, signal?: AbortSignal) => Promise<unknown>
  /**
   * Asked again at each read and not remembered, so a change of the viewer takes effect with the
   * next page. Without it, reads go straight to the data service.
   */
  isAnonymousViewer?: () => boolean
  /** Asked first for anonymous viewers. It returns null for a series that it has no files of. */
  staticSnapshot?: { fetchPage(request: StaticPageRequest): Promise<BarsPage | null> }
  /** Whether the data service is asked when the static files miss or fail. */
  staticMissFallsThrough?: boolean
}

const log = createLogger('DataKline')

/**
 * Turns a request into one checked page of bars. A custom timeframe is built here from a page of shorter bars, so that
 * no reader above has to know of the difference. The loader never retries.
 */
export function createKlinePageLoader(dependencies: PageLoaderDependencies) {
  const { resolveInstrumentId, getJson, isAnonymousViewer, staticSnapshot, staticMissFallsThrough } = dependencies
  // Holds reads in flight, not results: an entry goes away as soon as its read succeeds or fails,
  // so a later call reads afresh.
  const sharedReads = new Map<string, Promise<BarsPage>>()

  async function fetchPage(request: CandleRequest, mode: PageMode): Promise<BarsPage> {
    throwIfAborted(request.signal)
    const { symbol, displaySymbol } = request
    // A first page alone is timed. For other pages the timing is null, and the phases below just
    // run their work.
    const timing = mode === 'first_page' ? findFirstPageTiming(request.instrumentId, symbol, displaySymbol) : null
    const instrumentId = await timePhase(timing, 'resolveMs', identify(request))
    if (timing) {
      // Until here the timing was found by the names in the request. From now on it can be found
      // by the resolved id too.
      timing.instrumentId = instrumentId
      timing.matchKeys.add(instrumentId)
    }

    const timeframe = normalizeTimeframe(request.timeframe)
    const expectation = expectationOf({ ...request, instrumentId, timeframe }, mode)
    const page = await timePhase(timing, 'networkMs', readShared(request, expectation))
    if (timing) timing.dataArrivedAt = performance.now()

    const instrument = { ...request, instrumentId, code: symbol, type: request.assetType }
    // Checked on the page as it was read, before bars are joined: an empty page that still
    // promises more would keep a reader paging into the past.
    if (mode === 'history_page' && page.bars.length === 0 && hasCompleteServerHistory(instrument)) {
      return endOfHistory(page)
    }
    // Joining comes after the shared read, so what is shared is the page of source bars, and each
    // caller joins them for its own timeframe and count.
    return splitCustomTimeframe(timeframe)
      ? aggregatePage(page, sessionInstrumentOf(request), timeframe, request)
      : page
  }

  // An id that is already canonical is lower-cased and used without asking the resolver. Otherwise
  // the resolver's answer must be canonical itself, or the read ends here with a 502 before a path
  // is built from it.
  async function identify({ instrumentId, symbol, displaySymbol, market, assetType, signal }: CandleRequest) {
    if (isCanonicalInstrumentId(instrumentId)) return lowerText(instrumentId)
    const identity = { instrumentId, code: symbol, displaySymbol, market, type: assetType }
    const resolved = await resolveInstrumentId(identity, signal)
    if (isCanonicalInstrumentId(resolved)) return resolved
    throw new HttpError(t('dataUi.kline.instrumentIdMissing'), { status: 502, code: 'INVALID_CANONICAL_INSTRUMENT_ID' })
  }

  /** A caller with a signal reads alone, so that its abort never cancels another's read. */
  function readShared(request: CandleRequest, expectation: PageExpectation): Promise<BarsPage> {
    if (request.signal) return read(request, expectation)
    const { mode, dataPlane, requestedAdjustment } = expectation
    // The source is part of the key, so that a viewer who signs in during an anonymous read does
    // not receive that read's page.
    const source = staticSnapshot && isAnonymousViewer?.() ? 'static|' : ''
    // The data plane and the requested adjustment are not in the path but are part of what the
    // page is parsed against. For an instrument without adjusted prices, wishes for "qfq" and
    // "raw" have the same path and still need separate pages.
    const key = `${source}${mode}|${pathOf(expectation)}|${dataPlane}|${requestedAdjustment}`
    const shared = sharedReads.get(key) ?? read(request, expectation).finally(() => sharedReads.delete(key))
    sharedReads.set(key, shared)
    return shared
  }

  async function read(request: CandleRequest, expectation: PageExpectation): Promise<BarsPage> {
    // Both false, for a signed-in viewer, and null, for a static miss that may fall through, lead
    // on to the data service.
    const staticPage = isAnonymousViewer?.() && (await readAnonymously(request, expectation))
    return staticPage || parseBarsResponseV3(await getJson(pathOf(expectation), request.signal), expectation)
  }

  /** Returns null when the data service is to be asked. */
  async function readAnonymously(request: CandleRequest, expectation: PageExpectation): Promise<BarsPage | null> {
    // Comes before the static files are tried, so an interval closed to anonymous viewers asks for
    // a login even where no static files are set up.
    if (!ANONYMOUS_INTERVALS.includes(expectation.interval as BarInterval)) throw loginRequired()
    if (!staticSnapshot) return null
    const { signal } = request
    const page = await staticSnapshot
      .fetchPage({ ...expectation, instrument: sessionInstrumentOf(request), signal })
      .catch((error: unknown) => {
        // An abort is passed on even where misses fall through, since nobody is waiting for the
        // service's answer any more.
        if (!staticMissFallsThrough || signal?.aborted) throw error
        log.warn(`The static files of ${expectation.instrumentId} could not be read`, error)
        return null
      })
    // Reached with null when the files do not cover the series. Without the fall-through that
    // means a login, not an empty page.
    if (!page && !staticMissFallsThrough) throw loginRequired()
    return page
  }

  return { fetchPage }
}

function expectationOf(request: CandleRequest & { instrumentId: string }, mode: PageMode): PageExpectation {
  const { instrumentId, timeframe, countBack, to } = request
  const interval = sourceIntervalOf(timeframe)
  // One bar more than asked for, because the oldest of a custom page is mostly incomplete and is dropped.
  const sourceCount = splitCustomTimeframe(timeframe)
    ? ((countBack + 1) * getMinutes(timeframe)) / getMinutes(interval)
    : countBack
  // If a 45-minute timeframe is read from 15-minute bars, a count of 100 gives 101 * 45 / 15 = 303
  // source bars. A count that comes out as 0 or NaN becomes 1, and the limit stops at the page
  // maximum. The time is rounded up, so that with 1000.5 a bar at 1000 still lies before it.
  return {
    instrumentId,
    interval,
    adjustment: wireAdjustmentOf(resolveEffectiveAdjustment(request)),
    requestedAdjustment: wireAdjustmentOf(request.adjust ?? 'qfq'),
    prepost: request.prepost === true,
    mode,
    dataPlane: request.dataPlane ?? 'mixed',
    beforeMs: to === undefined ? undefined : Math.ceil(to),
    limit: clamp(Math.ceil(sourceCount) || 1, 1, MAX_BARS_PER_PAGE),
  }
}

function pathOf({ instrumentId, interval, adjustment, prepost, beforeMs, limit }: PageExpectation): string {
  return buildBarsPath({ instrument_id: instrumentId, interval, adjustment, prepost, before_ms: beforeMs, limit })
}

/**
 * Must be applied to the requested and the effective adjustment alike, because "none" is not a
 * word of the wire.
 */
export function wireAdjustmentOf(adjustment: PriceAdjustment) {
  return adjustment === 'none' ? 'raw' : adjustment
}

/** The service holds the whole history of such an instrument, so an empty page is its end, whatever else it says. */
function endOfHistory({ nextTime: _nextTime, ...page }: BarsPage): BarsPage {
  // The reasons and the retry delay are taken out of the meta altogether, as they would contradict
  // the settled state that is set below.
  const { klineReason: _reason, backfillReason: _backfillReason, retryAfterMs: _retryAfterMs, ...meta } = page.meta
  return {
    ...page,
    hasMore: false,
    noData: true,
    meta: {
      ...meta,
      degraded: false,
      stale: false,
      readiness: 'ready',
      seriesQuality: 'complete',
      klineStatus: 'ok',
      backfillTriggered: false,
      backfillState: 'not_needed',
      backfillScope: 'none',
    },
  }
}

function loginRequired(): HttpError {
  return new HttpError(t('dataUi.errors.authRequired'), { status: 401, code: 'DATA_KLINE_LOGIN_REQUIRED' })
}
