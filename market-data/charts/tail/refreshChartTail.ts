import { countBefore, isSameCandle, mergeCandleFact } from '#market-data/bars/candleFacts.ts'
import { BAR_SIZES } from '#market-data/bars/options.ts'
import { priceBasisOf } from '#market-data/bars/Series.ts'
import type { BarGap, ChartDataItem } from '#market-data/charts/chartEvents.ts'
import { loadedSessionOf } from '#market-data/charts/chartItems.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import { readBars, type BarsAnswer, type DefaultDatafeedAdapter } from '#market-data/charts/DefaultDatafeedAdapter.ts'
import { countBarsSince } from '#market-data/charts/marketHours.ts'
import { classifyLiveBarUpdate, sessionStatusOf } from '#market-data/charts/seriesStatus.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { isGlobalMarketInstrument } from '#packages/core/instruments/classifyInstrument.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'

/** A chart that lacks more than `max` bars is loaded anew. */
const TAIL_BARS = { overlap: 5, min: 10, max: BAR_SIZES.firstPage }

export interface TailRefreshOptions {
  force?: boolean
  gap?: BarGap | undefined
  isSymbolPoll?: boolean
}

const log = createLogger('ChartTailRecovery')

/**
 * Reads a chart's newest bars from the service and merges them into the chart. A fetched bar never replaces a newer
 * live one. Returns whether the chart has been brought up to date, or has been told to load anew. Rejects when the
 * read fails.
 */
export async function refreshChartTail(
  item: ChartDataItem,
  datafeed: DefaultDatafeedAdapter,
  signal: AbortSignal,
  { force = false, gap, isSymbolPoll = false }: TailRefreshOptions = {},
): Promise<boolean> {
  const { symbol, timeframe } = item
  const before = loadedSessionOf(item)
  if (!before) return false
  const sinceMs = Math.min(gap?.previousBarTime ?? Infinity, lastSealedTime(before.candles))
  const missing = sinceMs === Infinity ? 0 : countBarsSince(symbol, timeframe, sinceMs, TAIL_BARS.max)
  const countBack = Math.max(TAIL_BARS.min, missing + TAIL_BARS.overlap)
  if (countBack > TAIL_BARS.max) return loadAnew(item)

  const priceBasis = priceBasisOf(symbol, timeframe)
  const answer = await readBars(datafeed, item, {
    countBack,
    firstDataRequest: true,
    forceRefresh: force,
    bypassLocalCache: true,
    requestPriority: force ? 'urgent' : 'low',
    signal,
  })
  const session = loadedSessionOf(item)
  // After a change of the price adjustment, the answer would put a false cliff into the new bars.
  if (signal.aborted || !session || priceBasisOf(symbol, timeframe) !== priceBasis) return false
  if (answer.bars.length === 0) return false
  if (!continues(session, answer, sinceMs)) return loadAnew(item)
  const keepsLiveBar = !isSymbolPoll && timeframe === '1m' && isGlobalMarketInstrument(symbol)
  return keepsLiveBar ? calibrateMinutes(item, answer) : mergeTail(item, session, answer)
}

/** Bars that are still forming do not count: a quote may have opened one behind a hole, or one was never sealed. */
function lastSealedTime(candles: readonly Candle[]): number {
  const recent = candles.slice(-TAIL_BARS.max)
  const firstForming = recent.findIndex((bar) => bar._factState === 'forming')
  return (firstForming < 0 ? recent.at(-1) : recent[Math.max(0, firstForming - 1)])?.time ?? Infinity
}

/** The answer must reach back to what the chart has, and its prices must be on the chart's scale, which a dividend moves. */
function continues({ candles, marketAuthority }: ChartSession, { bars, meta }: BarsAnswer, sinceMs: number): boolean {
  if (marketAuthority && marketAuthority.effectiveAdjustment !== meta.effectiveAdjustment) return false
  const first = bars[0]!
  const shared = candles[countBefore(candles, first.time)]
  const isComparable = shared?.time === first.time && shared._factState === 'final' && first._factState === 'final'
  return candles.length > 0 && first.time <= sinceMs && (!isComparable || shared.open === first.open)
}

function loadAnew({ symbol }: ChartDataItem): true {
  useAppStore.getState().triggerForceRefresh(toQualifiedCode(symbol))
  return true
}

/** Quotes build the current minute of these instruments, and are ahead of the service's bar. */
function calibrateMinutes(item: ChartDataItem, answer: BarsAnswer): boolean {
  const closed = answer.bars.slice(0, countBefore(answer.bars, Math.floor(Date.now() / MINUTE_MS) * MINUTE_MS))
  const isStored = write(item, closed, answer)
  if (isStored) log.info(`[定时刷新] ${item.symbol.code}/1m 已校准 ${closed.length} 根闭合 bar`)
  return isStored
}

/** The session merges bar by bar, so all that is left to decide here is what to call the write. */
function mergeTail(item: ChartDataItem, { candles }: ChartSession, answer: BarsAnswer): boolean {
  const { bars } = answer
  const [shown, fetched] = [candles.at(-1)!, bars.at(-1)!]
  const takesLast = fetched.time === shown.time && mergeCandleFact(shown, fetched) === fetched
  const movesTail = fetched.time > shown.time || (takesLast && !isSameCandle(shown, fetched))
  const isStored = write(item, bars, answer, movesTail ? classifyLiveBarUpdate(shown, fetched, item) : null)

  const name = `[定时刷新] ${item.symbol.code}/${item.timeframe}`
  if (!isStored) return false
  if (fetched.time > shown.time) log.info(`${name} 已更新 ${bars.length} 根 bar`)
  else if (fetched.time < shown.time) log.info(`${name} 更旧尾巴响应已 upsert ${bars.length} 根中段补回桶`)
  else if (movesTail) log.info(`${name} 已更新末柱`)
  else if (!takesLast) log.debug(`${name} 保留更新的实时尾巴`)
  return true
}

function write(
  { chartId, symbol, timeframe }: ChartDataItem,
  bars: Candle[],
  { meta }: BarsAnswer,
  realtimeTailUpdateKind: ReturnType<typeof classifyLiveBarUpdate> = null,
): boolean {
  const status = sessionStatusOf(meta, timeframe, true)
  return chartSnapshotStore.patchTail(chartId, bars, { symbol, timeframe, ...status, realtimeTailUpdateKind })
}
