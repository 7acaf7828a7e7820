// The last safeguard of a chart's tail. When an instrument's quote keeps running ahead of the chart's last bar, every
// other repair has failed, and the series is loaded anew. Budgets keep a series that cannot be repaired from looping.
import type { ChartDataItem } from '#market-data/charts/chartEvents.ts'
import { getChartDataItems } from '#market-data/charts/chartItems.ts'
import { selectQuote } from '#market-data/quotes/quotesStore.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

const AUDIT = {
  intervalMs: MINUTE_MS,
  /** A series lags when its quote is ahead by so many bars, and by at least the floor. */
  lagBars: 2,
  lagFloorMs: 5 * MINUTE_MS,
  /** The share of an interval for which it must have lagged. It is below 1, because timers are never exact. */
  laggingShare: 0.8,
  cooldownMs: 3 * MINUTE_MS,
  /** How many reloads of one series are allowed within the window. */
  triggerBudget: 3,
  budgetWindowMs: 30 * MINUTE_MS,
  roundLimit: 2,
}

export interface AuditedItem extends ChartDataItem {
  candles: readonly Candle[]
  loading: boolean
}

/** The state of each series, by series key. `triggers` holds the times of its reloads. */
export type TailAuditState = Map<string, { staleSince: number | null; triggers: number[] }>

interface AuditRound {
  now: number
  roundIntervalMs: number
  resolveQuoteTimestamp: (symbol: StockInfo) => number | undefined
  replayMode: boolean
}

interface TailAuditTrigger {
  key: string
  symbol: StockInfo
  timeframe: string
  barsBehind: number
  lastCandleTime: number
  quoteTimestamp: number
}

const log = createLogger('TailAudit')

export function startTailAudit(): Release {
  const state: TailAuditState = new Map()
  const timer = setInterval(() => pageVisibility.isPageHidden() || void auditTails(state), AUDIT.intervalMs)
  return releaseAll(
    () => clearInterval(timer),
    eventBus.on('realtime:reconnected', () => state.clear()),
    eventBus.on('app:ws-visibility-resume', () => state.clear()),
  )
}

/** Returns the series to reload in this round, the most lagging first, and books them in `state`. */
export function selectTailAuditTriggers(
  items: readonly AuditedItem[],
  state: TailAuditState,
  { now, roundIntervalMs, resolveQuoteTimestamp, replayMode }: AuditRound,
): TailAuditTrigger[] {
  if (replayMode) return []
  const lagging = new Map<string, TailAuditTrigger>()
  for (const { symbol, timeframe, candles, loading } of items) {
    const lastCandleTime = candles.at(-1)?.time
    const barMs = getMinutes(timeframe) * MINUTE_MS
    if (loading || lastCandleTime === undefined || barMs === 0) continue
    const key = `${toQualifiedCode(symbol)}|${timeframe}`
    const entry = state.get(key) ?? { staleSince: null, triggers: [] }
    state.set(key, entry)
    entry.triggers = entry.triggers.filter((time) => now - time < AUDIT.budgetWindowMs)
    if (entry.triggers.length >= AUDIT.triggerBudget) continue

    const quoteTimestamp = resolveQuoteTimestamp(symbol) ?? 0
    const lagMs = quoteTimestamp - lastCandleTime
    entry.staleSince = lagMs < Math.max(barMs * AUDIT.lagBars, AUDIT.lagFloorMs) ? null : (entry.staleSince ?? now)
    if (entry.staleSince === null || now - entry.staleSince < roundIntervalMs * AUDIT.laggingShare) continue
    if (now - (entry.triggers.at(-1) ?? -Infinity) < AUDIT.cooldownMs) continue
    lagging.set(key, { key, symbol, timeframe, barsBehind: Math.floor(lagMs / barMs), lastCandleTime, quoteTimestamp })
  }

  const selected = [...lagging.values()].sort((a, b) => b.barsBehind - a.barsBehind).slice(0, AUDIT.roundLimit)
  for (const { key } of selected) state.set(key, { staleSince: null, triggers: [...state.get(key)!.triggers, now] })
  return selected
}

async function auditTails(state: TailAuditState): Promise<void> {
  const { getChartSession, replayMode, triggerForceRefresh } = useAppStore.getState()
  const items = getChartDataItems().map((item) => {
    const { candles, loading } = getChartSession(item.chartId)
    return { ...item, candles, loading }
  })
  const triggers = selectTailAuditTriggers(items, state, {
    now: Date.now(),
    roundIntervalMs: AUDIT.intervalMs,
    resolveQuoteTimestamp: (symbol) => selectQuote(symbol)?.timestamp,
    replayMode,
  })
  for (const { key, symbol, barsBehind, lastCandleTime, quoteTimestamp } of triggers) {
    const code = toQualifiedCode(symbol)
    log.info('尾 K 缺失，按 symbol 精确补刷', {
      key,
      barsBehind,
      lastCandleTime: new Date(lastCandleTime).toISOString(),
      quoteTimestamp: new Date(quoteTimestamp).toISOString(),
      charts: items.flatMap((item) => (toQualifiedCode(item.symbol) === code ? item.chartId : [])).join(),
    })
    triggerForceRefresh(code)
    // The store holds one request at a time, and the main chart's loader reads it in a microtask.
    await Promise.resolve()
  }
}
