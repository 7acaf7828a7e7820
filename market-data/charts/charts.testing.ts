// The charts' data runtime over the real workspace store and the real data service, on a fake clock. No chart is
// drawn, so nothing writes streamed bars or quotes into the sessions unless a test does.
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { onTestFinished, vi } from 'vitest'
import { market } from '#local-services/data/dataService.testing.ts'
import { connectDataService, figuresOf, listedStock, marketBars, pass } from '#market-data/dataService.testing.ts'
import { installRealtimeReconnectNotifier } from '#market-data/live/installRealtimeReconnectNotifier.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { PreparedStream } from '#packages/core/stream/stream.testing.ts'
import type { BarInterval, BarsResponseV3 } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { workspace } from '#state/workspace/workspace.testing.ts'
import type { ChartDataItem } from './chartEvents.ts'
import { getDatafeed } from './DefaultDatafeedAdapter.ts'
import { startAppDataRuntime } from './useAppDataRuntime.ts'
import { startChartUpkeep } from './useChartUpkeep.ts'

/** Long enough for a load, and for the refreshes that follow the stream's first connection. */
export const SETTLE_MS = 1000

interface ChartsOptions {
  nowMs?: number
  symbol?: string | StockInfo
  timeframe?: string
  /** Changes each page of bars on its way. */
  rewrite?: (reply: BarsResponseV3) => void
}

export async function openCharts({ nowMs, symbol = '600519.SH', timeframe = '1m', rewrite }: ChartsOptions = {}) {
  const service = connectDataService(nowMs)
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  vi.stubGlobal('window', new EventTarget())
  const network = { rewrite, isCut: false, barsDelayMs: 0 }
  service.intercept(async ({ url }, serve) => {
    if (network.isCut) throw new TypeError('fetch failed')
    const { pathname } = new URL(url, 'http://localhost')
    if (pathname === OPERATIONS_ROUTES.events) return new Response(new PreparedStream().body)
    const response = await serve()
    if (pathname !== DATA_ROUTES.bars || !response.ok) return response
    const reply = (await response.json()) as BarsResponseV3
    network.rewrite?.(reply)
    if (network.barsDelayMs) await new Promise((resolve) => setTimeout(resolve, network.barsDelayMs))
    return Response.json(reply)
  })

  const stock = typeof symbol === 'string' ? listedStock(symbol) : symbol
  useAppStore.setState({ isStoreLoaded: true })
  workspace().setTimeframe(timeframe)
  workspace().setCurrentSymbol(stock)
  installRealtimeReconnectNotifier()
  const stop = releaseAll(startAppDataRuntime(getDatafeed()), startChartUpkeep(getDatafeed()))
  onTestFinished(() => {
    stop()
    realtimeDataManager.destroy()
    warned.mockRestore()
  })
  await pass(SETTLE_MS)

  /** The queries of the reads of newest bars so far. */
  const barReads = () =>
    service
      .requestsTo(DATA_ROUTES.bars)
      .map(({ url }) => Object.fromEntries(new URL(url).searchParams))
      .filter((query) => !query['before_ms'])
  return {
    ...service,
    network,
    stock,
    stop,
    barReads,
    series: { instrumentId: stock.instrumentId!, interval: timeframe as BarInterval },
    /** Returns the reads that the action and the time after it have caused. */
    readsAfter: async (action: () => unknown, durationMs = SETTLE_MS) => {
      const before = barReads().length
      await action()
      await pass(durationMs)
      return barReads().slice(before)
    },
  }
}

export const sessionOf = (chartId = 'chart-0') => workspace().getChartSession(chartId)

export function itemOf(chartId = 'chart-0'): ChartDataItem {
  const { symbol, timeframe } = sessionOf(chartId)
  return { chartId, symbol: symbol!, timeframe }
}

/** The chart's last closed bars beside the market's. The forming bar is left out, because it moves on. */
export function closedBars(count: number, chartId = 'chart-0') {
  const { symbol, timeframe, candles } = sessionOf(chartId)
  return {
    shown: candles.slice(-count - 1, -1).map(figuresOf),
    market: marketBars(symbol!, timeframe as BarInterval, count + 1).slice(0, -1),
  }
}

/** Gives the newest bars of backward-adjusted pages so many times the traded prices. Simulated companies pay out less. */
export function adjustBackwardBy(factor: number) {
  return ({ series, bars }: BarsResponseV3) => {
    if (series.adjustment !== 'hfq') return
    const instrument = market.catalogueAt(Date.now()).find(series.instrument_id)!
    const more = factor / (market.exDates(instrument, Date.now()).at(-1)?.factor ?? 1)
    for (const bar of bars) for (const field of ['open', 'high', 'low', 'close'] as const) bar[field] *= more
  }
}
