import { priceBasisOf } from '#market-data/bars/Series.ts'
import type { ChartDataItem } from '#market-data/charts/chartEvents.ts'
import { isReplayChart, loadedSessionOf, seriesKeyOf } from '#market-data/charts/chartItems.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import type { DefaultDatafeedAdapter } from '#market-data/charts/DefaultDatafeedAdapter.ts'
import { loadLivePriceFactor, scaleCandle } from '#market-data/charts/livePriceFactor.ts'
import { isMarketInSession } from '#market-data/charts/marketHours.ts'
import { refreshChartQuotes } from '#market-data/charts/quotes/refreshChartQuotes.ts'
import { selectQuote } from '#market-data/quotes/quotesStore.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'
import { refreshChartTail } from './refreshChartTail.ts'
import {
  buildProvisionalDailyBar,
  checkTailPeriodCompleteness,
  isCompletenessChecked,
  toTailQuote,
  type TailFinding,
} from './tailCompleteness.ts'

/** One load of a chart's series. */
interface Load {
  seriesKey: string
  /** The version of the session's mutation that brought the bars. */
  version: number | undefined
  handledQuoteTime?: number | undefined
  /** The last check found the session busy, and must run again when it is usable. */
  isInterrupted?: boolean
  check?: AbortController | undefined
}

const log = createLogger('TailBackfill')

export function createTailBackfillController(
  getItems: () => ChartDataItem[],
  datafeed: DefaultDatafeedAdapter,
): TailBackfillController {
  return new TailBackfillController(getItems, datafeed)
}

/**
 * Completes charts of days and longer while their market is closed, when no live update will come. If a chart's last
 * bar is older than the quote's period, the tail is read again; if a day is still missing then, a bar is built from the
 * quote. That is done once for each load and quote time.
 */
class TailBackfillController extends Owner {
  private readonly loads = new Map<string, Load>()

  constructor(
    private readonly getItems: () => ChartDataItem[],
    private readonly datafeed: DefaultDatafeedAdapter,
  ) {
    super()
    this.own(() => this.loads.forEach((load) => load.check?.abort()))
    this.own(
      useAppStore.subscribe(
        (state, before) => state.chartSessions !== before.chartSessions && this.onSessionsChanged(),
      ),
    )
  }

  /** Checks the charts that have been loaded since the last call. These checks may fetch the quote. */
  onSessionsChanged(): void {
    for (const item of this.getItems()) {
      const session = isCompletenessChecked(item.symbol, item.timeframe) && usableSessionOf(item)
      if (!session) continue
      const known = this.loads.get(item.chartId)
      const { mode, version } = session.lastMutation ?? {}
      const seriesKey = seriesKeyOf(item)
      // A check's own refresh can replace bars too. If that counted as a load, each check would start the next.
      const isReloaded = mode === 'replace' && version !== known?.version && !known?.check
      if (known?.seriesKey !== seriesKey || isReloaded) {
        if (session.freshness !== 'fresh') continue
        known?.check?.abort()
        const load = { seriesKey, version }
        this.loads.set(item.chartId, load)
        void this.check(item, load, { mayFetchQuote: true })
      } else if (known.check) {
        known.version = version
      } else if (known.isInterrupted) {
        void this.check(item, known, { mayFetchQuote: true })
      }
    }
  }

  /** Checks every chart against the quote that is known. */
  tick(): void {
    for (const item of this.getItems()) {
      const load = this.loads.get(item.chartId)
      if (load?.seriesKey === seriesKeyOf(item) && !load.check) void this.check(item, load, { mayFetchQuote: false })
    }
  }

  private async check(item: ChartDataItem, load: Load, { mayFetchQuote }: { mayFetchQuote: boolean }): Promise<void> {
    if (this.isDisposed || !usableSessionOf(item) || isMarketInSession(item.symbol)) return
    const { signal } = (load.check = new AbortController())
    load.isInterrupted = false
    try {
      if (mayFetchQuote && isSignedIn()) await refreshChartQuotes([item.symbol], signal)
      const quote = selectQuote(item.symbol)
      if (quote && !signal.aborted) await this.complete(item, load, quote, signal)
    } catch (error) {
      if (!signal.aborted) log.warn(`${logNameOf(item)} 失败`, error)
    } finally {
      load.check = undefined
    }
  }

  private async complete(item: ChartDataItem, load: Load, quote: Quote, signal: AbortSignal): Promise<void> {
    const { chartId, symbol, timeframe } = item
    const priceBasis = priceBasisOf(symbol, timeframe)
    const tailQuote = toTailQuote(quote)
    const inspect = (): TailFinding | null => {
      const candles = priceBasisOf(symbol, timeframe) === priceBasis && usableSessionOf(item)?.candles
      if (candles) return checkTailPeriodCompleteness({ candles, timeframe, symbol, quote: tailQuote, now: Date.now() })
      load.handledQuoteTime = undefined
      load.isInterrupted = true
      return null
    }

    const reason = inspect()
    if (!reason || load.handledQuoteTime === tailQuote.time) return
    load.handledQuoteTime = tailQuote.time
    if (reason !== 'provisional-outdated') {
      await refreshChartTail(item, this.datafeed, signal, { force: true }).catch((error: unknown) => {
        if (!signal.aborted) log.warn(`${logNameOf(item)} 补拉失败`, error)
      })
    }
    if (timeframe !== '1d') return
    const factor = await loadLivePriceFactor(symbol, quote)
    if (signal.aborted || !inspect()) return
    const built = buildProvisionalDailyBar({ symbol, quote: tailQuote, now: Date.now() })
    if (!built || !factor) return
    const bar = scaleCandle(built, factor)
    if (chartSnapshotStore.patchTail(chartId, [bar], { symbol, timeframe })) {
      log.info(`${logNameOf(item)} 用报价合成了临时日线`, { reason, time: bar.time, close: bar.close })
    }
  }
}

function usableSessionOf(item: ChartDataItem): ChartSession | undefined {
  const session = loadedSessionOf(item)
  const hasSettledBars = session?.freshness === 'fresh' || session?.freshness === 'stale'
  return hasSettledBars && session.candles.length > 0 && !isReplayChart(item.chartId) ? session : undefined
}

function logNameOf({ symbol, timeframe }: ChartDataItem): string {
  return `[尾部补齐] ${symbol.code}/${timeframe}`
}
