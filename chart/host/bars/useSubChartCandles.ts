/*
 * Keeps the bars of a further chart in step with the series that its session names. The hook ties
 * a `SubChartLoader` to the chart, and the loader replaces its `SeriesLoad` when the series or the
 * way to read it changes. Page, network and sign-in events only ask the present `SeriesLoad` for
 * newer bars. Those requests meet in `load`, where a single timer makes an inactive chart wait for
 * the active one.
 */
import { useCallback } from 'react'
import { useChartFeed, type HostedChart } from '#chart/host/HostedChart.ts'
import type { ChartDataItem } from '#market-data/charts/chartEvents.ts'
import { getChartDataItems, watchWorkspace } from '#market-data/charts/chartItems.ts'
import { useDatafeed, type DefaultDatafeedAdapter } from '#market-data/charts/DefaultDatafeedAdapter.ts'
import { awaitsLoad, SeriesLoad, type LoadOptions } from '#market-data/charts/load/SeriesLoad.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { onNetworkBack } from '#services/live/pageSignals.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { externalFeedRegistry } from '#state/workspace/externalFeeds.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'

/** An inactive chart starts this late, and then waits in steps while the active chart loads. */
const YIELD_MS = { first: 120, step: 80 }
const RECONNECT_COOLDOWN_MS = 30_000

/** Loads the bars of a further chart of the grid. Those of the main chart are loaded by the page, before it has a chart. */
export function useSubChartCandles(chart: HostedChart): void {
  const datafeed = useDatafeed()
  // The first chart gets an empty function in place of a loader, because its bars come from
  // elsewhere.
  const start = useCallback(
    ({ chartIndex, chartId }: HostedChart) => (chartIndex > 0 ? new SubChartLoader(chartId, datafeed) : () => {}),
    [datafeed],
  )
  useChartFeed(chart, start)
}

/** Holds one `SeriesLoad` for what the chart's session names, and lets the active chart go first. */
export class SubChartLoader extends Owner {
  private readonly series = this.own(new Slot<SeriesLoad>())
  private readonly timer = new Timer()
  /**
   * With this start value the first reconnection is never held back by the cooldown.
   */
  private reconnectedAt = -Infinity

  constructor(
    private readonly chartId: string,
    private readonly datafeed: DefaultDatafeedAdapter,
  ) {
    super()
    this.own(() => this.timer.clear())
    this.own(
      watchWorkspace(
        () => this.readInputs(),
        () => this.followSession(),
      ),
    )
    // The main chart's loader clears the request within a microtask, so it must be heard at once.
    this.own(
      useAppStore.subscribe(({ forceRefreshSymbol: code }, before) => {
        // Only a change to a code counts. When the request is cleared, the code is empty and
        // nothing is loaded.
        if (code && code !== before.forceRefreshSymbol) this.refresh(code)
      }),
    )
    this.own(onNetworkBack(() => this.series.current?.isWaitingToRetry && this.load()))
    this.own(eventBus.on('realtime:reconnected', () => this.catchUpAfterReconnect()))
    this.own(eventBus.on('app:ws-visibility-resume', () => this.load({ coalesceIfBusy: true })))
    // A sign-in reloads only a series that was refused for want of an account. Others keep their
    // bars.
    this.own(eventBus.on('auth:login', () => this.needsSignIn && this.load({ isShown: true })))
    this.own(eventBus.on('data:backend-stale', ({ symbol, timeframe }) => this.reloadStale(symbol, timeframe)))
  }

  private get isActive(): boolean {
    return chartIdOf(useAppStore.getState().activeChartIndex) === this.chartId
  }

  private get needsSignIn(): boolean {
    return this.series.current?.errorCode === 'AUTH_REQUIRED'
  }

  /**
   * A change in any of these values leads to `followSession`. The preferences go in whole, so many
   * changes there don't concern the bars, and `isReadLike` sorts those out.
   */
  private readInputs(): unknown[] {
    const state = useAppStore.getState()
    const { symbol, timeframe } = state.getChartSession(this.chartId)
    const settings = [useChartPreferencesStore.getState(), externalFeedRegistry.getState().charts]
    return [symbol, timeframe, state.dataSourceReady, awaitsLoad(this.chartId), ...settings]
  }

  private wantedSeries(): ChartDataItem | undefined {
    if (!useAppStore.getState().dataSourceReady) return undefined
    return getChartDataItems().find(({ chartId }) => chartId === this.chartId)
  }

  /**
   * Does nothing if the same series would be read in the same way. Otherwise the old load is
   * dropped, and a new one takes its place if a series is wanted at all.
   */
  private followSession(): void {
    const wanted = this.wantedSeries()
    const before = this.series.current
    const isSameSeries = !!wanted && !!before && before.isOf(wanted) && !awaitsLoad(this.chartId)
    if (isSameSeries && before.isReadLike(wanted)) return
    // If only the way to read the series has changed, the new load takes over the session's bars
    // as its own, and cached bars are not put in their place.
    const ownsBars = isSameSeries && before.ownsBars
    // This must come before the call of `load` below, which returns at once while a timer is
    // pending.
    this.timer.clear()
    this.series.clear()
    if (!wanted) return
    // The priority is passed as a function, because another chart may become active while this
    // load lives.
    this.series.set(new SeriesLoad(this.datafeed, wanted, ownsBars, () => (this.isActive ? 'high' : 'normal')))
    if (this.isActive) return this.load({ isShown: true })
    if (!ownsBars) void this.series.current?.showCachedBars()
    this.timer.start(YIELD_MS.first, () => this.load({ isShown: true }))
  }

  /**
   * An inactive chart tries after 120 ms, then after 200, 280 and so on until the active chart has
   * stopped loading. The waiting request keeps its own options, and those of requests made
   * meanwhile are dropped.
   */
  private load(options: LoadOptions = {}): void {
    // The load that is waiting for its turn will bring the newest bars.
    if (this.timer.isPending) return
    const { getChartSession, activeChartIndex } = useAppStore.getState()
    if (this.isActive || !getChartSession(chartIdOf(activeChartIndex)).loading) this.series.current?.load(options)
    else this.timer.start(YIELD_MS.step, () => this.load(options))
  }

  private refresh(qualifiedCode: string): void {
    const symbol = this.series.current?.item.symbol
    if (symbol && toQualifiedCode(symbol) === qualifiedCode) this.load({ isShown: true })
  }

  private catchUpAfterReconnect(): void {
    // The time runs from the last reconnection that was acted on. After one at 0 s, another at 20
    // s is ignored and doesn't prolong the pause, so one at 31 s loads again.
    if (Date.now() - this.reconnectedAt < RECONNECT_COOLDOWN_MS) return
    this.reconnectedAt = Date.now()
    this.load({ coalesceIfBusy: true })
  }

  private reloadStale(symbol: string, timeframe: string): void {
    const series = this.series.current
    // A series that waits for a retry or shows an error is left to its own way back, such as the
    // retry or the sign-in.
    if (!series || series.isWaitingToRetry || series.errorCode) return
    const isNamed = symbolCodeKey(symbol) === symbolCodeKey(series.item.symbol)
    if (isNamed && normalizeTimeframe(timeframe) === series.item.timeframe) this.load({ coalesceIfBusy: true })
  }
}
