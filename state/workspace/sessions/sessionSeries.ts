// The changes of one chart session, as functions from a session to the next.
import { CandleFactStore, countBefore, isSameCandle, mergeCandleFact } from '#market-data/bars/candleFacts.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import {
  createEmptyChartSession,
  type ChartSession,
  type ChartSessionMutation,
  type RealtimeTailUpdateKind,
} from './ChartSession.ts'

/** Ids are never used twice in a page, so an answer cannot match a session that was dropped and made anew. */
let lastRequestId = 0

interface BarChange {
  candles: readonly Candle[]
  mode: ChartSessionMutation['mode']
}

export function nextRequestId(): number {
  return ++lastRequestId
}

export function showsSymbol(session: ChartSession, symbol: StockInfo | null): boolean {
  return session.symbol === symbol || isSameInstrument(session.symbol, symbol)
}

export function showsTimeframe(session: ChartSession, timeframe: string): boolean {
  return session.timeframe === normalizeTimeframe(timeframe)
}

/** Points a session at a series. The bars of another series go at once, so that they never show under the new name. */
export function retarget(session: ChartSession, symbol: StockInfo | null, timeframe: string): ChartSession {
  if (showsSymbol(session, symbol) && showsTimeframe(session, timeframe)) {
    if (session.symbol === symbol) return session
    return { ...session, symbol, seriesSymbolKey: session.seriesSymbolKey && canonicalSymbolKey(symbol) }
  }
  const emptied: ChartSession = {
    ...createEmptyChartSession(session.chartId),
    symbol,
    timeframe: normalizeTimeframe(timeframe),
    requestId: nextRequestId(),
    dataVersion: session.dataVersion,
    lastMutation: session.lastMutation,
    freshness: symbol ? 'switching' : 'empty',
  }
  return session.candles.length > 0 ? withBars(emptied, { candles: [], mode: 'replace' }) : emptied
}

export function withBars(
  session: ChartSession,
  { candles, mode }: BarChange,
  realtimeTailUpdateKind: RealtimeTailUpdateKind | null = null,
): ChartSession {
  const dataVersion = session.dataVersion + 1
  const version = (session.lastMutation?.version ?? 0) + 1
  const lastMutation = {
    mode,
    version,
    dataVersion,
    requestId: session.requestId,
    at: Date.now(),
    realtimeTailUpdateKind,
  }
  return { ...session, candles, dataVersion, lastMutation }
}

/**
 * Returns the loaded bars that lie before a fresh page. They are kept only when both overlap and agree on the price of
 * the first bar they share. Otherwise there would be a hole between them, or a false cliff after a dividend.
 */
export function joiningHistory(loaded: readonly Candle[], page: readonly Candle[]): readonly Candle[] {
  const first = page[0]
  if (!first) return []
  const count = countBefore(loaded, first.time)
  const shared = loaded[count]
  return shared?.time === first.time && shared.open === first.open ? loaded.slice(0, count) : []
}

/** Merges bars into the session's by their time, in place where that is allowed. Returns null when nothing changes. */
export function mergeTail(
  session: ChartSession,
  bars: readonly Candle[],
  mode: 'append' | 'patchTail',
): BarChange | null {
  const candles = session.candles as Candle[]
  const news = bars.filter((bar) => isNews(candles, bar)).sort((a, b) => a.time - b.time)
  if (!news[0]) return null
  const last = candles.at(-1)
  // A chart can patch only its last bar, so it has to take the whole series again after an earlier one was corrected.
  if (!last || news[0].time < last.time) {
    const kept = countBefore(candles, news[0].time)
    const merged = new CandleFactStore(candles.slice(kept)).upsert(news).materialize()
    return { candles: candles.slice(0, kept).concat(merged), mode: 'replace' }
  }
  for (const bar of news) {
    const newest = candles.at(-1)!
    if (bar.time > newest.time) candles.push(bar)
    else candles[candles.length - 1] = mergeCandleFact(newest, bar)
  }
  return { candles, mode: news[0].time > last.time ? mode : 'patchTail' }
}

function isNews(candles: readonly Candle[], bar: Candle): boolean {
  const last = candles.at(-1)
  const stored = !last || bar.time >= last.time ? last : candles[countBefore(candles, bar.time)]
  return stored?.time !== bar.time || (mergeCandleFact(stored, bar) === bar && !isSameCandle(stored, bar))
}
