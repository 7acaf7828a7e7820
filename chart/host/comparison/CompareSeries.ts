/*
 * Keeps the bars of a chart's comparisons loaded and hands them to its controller as series. A
 * `CompareFeed` holds one `ComparedBars` per entry. Changes of instrument, timeframe, entries,
 * preferences, theme or names lead to `follow`, which discards and creates loaders, publishes
 * their statuses and draws the lines. Each loader calls `follow` again when its bars or status
 * change. A replay step takes the shorter path through `followReplay`, which normally only cuts
 * the lines anew.
 */
import { onThemeApplied } from '#app/kit/theme/applyTheme.ts'
import { readChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { useChartFeed, useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import { replayCutoffOf } from '#chart/host/replay/shownSession.ts'
import { countBefore } from '#market-data/bars/candleFacts.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import { instrumentDisplayTitle, onInstrumentNamesChange } from '#market-data/instruments/instrumentNames.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { barEndTime } from '#state/workspace/replay/replayBars.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { ComparedBars } from './ComparedBars.ts'
import { compareSymbolsOf, compareSymbolsStore, type CompareEntry } from './compareSymbolsStore.ts'

/**
 * Applies to each cached entry, hidden ones included, so a line is up to date when it is shown
 * again.
 */
const REFRESH_INTERVAL_MS = 15_000

const startCompareFeed = (chart: HostedChart) => new CompareFeed(chart)

/** The layer that keeps a chart's comparisons loaded. The engine draws them. */
export function CompareSeries(): null {
  useCompareSeries(useHostedChart())
  return null
}

function useCompareSeries(chart: HostedChart): void {
  useChartFeed(chart, startCompareFeed)
}

/**
 * Reduced to a boolean, so that the watched value changes when a replay begins or ends and not
 * with each step of the cursor.
 */
const isReplaying = () => useAppStore.getState().replayCursorTime !== null

/**
 * After `follow`, the cache holds exactly the entries that `readActive` returns, all loaded under
 * the current `reloadKey`.
 */
class CompareFeed extends Owner {
  /** The compared bars, by entry id. */
  private readonly cache = new Map<string, ComparedBars>()
  /**
   * The timeframe, adjustment and session setting under which the cached bars were requested. Bars
   * of different keys must not stay side by side.
   */
  private reloadKey = ''

  constructor(private readonly chart: HostedChart) {
    super()
    const { chartIndex } = chart
    const follow = () => this.follow()
    // The first three releases undo what the feed leaves elsewhere: its lines, its loaders and its
    // statuses.
    this.own(() => this.show([]))
    this.own(() => this.dropAllBut([]))
    this.own(() => compareSymbolsStore.getState().setStatuses(chartIndex, undefined))
    this.own(watchWorkspace(() => [chart.session.symbol, chart.session.timeframe, isReplaying()], follow))
    this.own(
      watchWorkspace(
        () => [replayCutoffOf(chartIndex)],
        () => this.followReplay(),
      ),
    )
    // `follow` writes statuses to this same store. Without comparing `entries`, that write would
    // start `follow` again from inside itself.
    this.own(compareSymbolsStore.subscribe(({ entries }, before) => entries !== before.entries && follow()))
    this.own(useChartPreferencesStore.subscribe(follow))
    this.own(onThemeApplied(follow))
    this.own(onInstrumentNamesChange(follow))
    this.own(chart.barsChanged.add(() => this.reachBack()))
    this.own(startVisibilityAwarePoll(() => this.cache.forEach((bars) => void bars.refresh()), REFRESH_INTERVAL_MS))
  }

  private follow(): void {
    const { chartIndex, session } = this.chart
    const { klineAdjust, showPrepostBars } = useChartPreferencesStore.getState()
    const reloadKey = [session.timeframe, klineAdjust, showPrepostBars ? 'prepost' : 'regular'].join('|')
    const active = this.readActive()
    // A changed key empties the whole cache. Going from 1d to 4h, for instance, disposes each
    // loader, and the loop below creates new ones.
    this.dropAllBut(reloadKey === this.reloadKey ? active : [])
    this.reloadKey = reloadKey
    for (const { id, symbol } of active) {
      // The callback comes only after an awaited answer, so the new loader is already in the cache
      // when `follow` runs again.
      if (!this.cache.has(id)) this.cache.set(id, new ComparedBars(symbol, session.timeframe, () => this.follow()))
    }
    const statuses = Object.fromEntries(Array.from(this.cache, ([id, { status }]) => [id, status]))
    compareSymbolsStore.getState().setStatuses(chartIndex, statuses)
    this.show(active)
    this.reachBack()
  }

  /** A step of a replay moves the end of the lines, and seldom anything else. */
  private followReplay(): void {
    const active = this.readActive()
    // Equal size and no unknown id mean that the cache already matches. Otherwise an instrument
    // has entered or left, and loaders must change too.
    if (active.length !== this.cache.size || active.some(({ id }) => !this.cache.has(id))) this.follow()
    else if (active.length > 0) this.show(active)
  }

  private readActive(): readonly CompareEntry[] {
    const { chartId, chartIndex, session } = this.chart
    if (!session.symbol || isExternalFeedChart(chartId)) return []
    const workspace = useAppStore.getState()
    // The main instrument would only cover its own candles, and a replayed one would give away its
    // future. Hidden entries stay in.
    return compareSymbolsOf(chartIndex).filter(
      ({ symbol }) => !isSameInstrument(symbol, session.symbol) && !isReplayed(workspace, symbol),
    )
  }

  private dropAllBut(kept: readonly CompareEntry[]): void {
    for (const [id, bars] of this.cache) {
      if (kept.some((entry) => entry.id === id)) continue
      // Disposed before it is forgotten, so that a late answer can't call `follow`. Deleting from
      // a Map while iterating over it is allowed.
      bars.dispose()
      this.cache.delete(id)
    }
  }

  private show(entries: readonly CompareEntry[]): void {
    const { controller, legend } = this.chart
    // `show` also runs on release, when the controller may already be gone.
    if (controller.isDisposed) return
    const { palette } = readChartTheme()
    const series = entries.map(({ id, symbol, color, hidden }) => ({
      id,
      label: instrumentDisplayTitle(symbol).title,
      color: palette[color]!,
      hidden,
      market: symbol.market,
      code: symbol.code,
      candles: this.shownBarsOf(id, symbol),
    }))
    // Entries that are still loading or have failed have no bars and get no line, but their legend
    // rows remain.
    controller.setComparisonSeries(series.filter(({ candles }) => candles.length > 0))
    legend.refresh({ force: true })
  }

  /** During a replay, without the bars that close after what the chart has shown. New York's day ends after Shanghai's. */
  private shownBarsOf(id: string, symbol: StockInfo): readonly Candle[] {
    const candles = this.cache.get(id)?.candles ?? []
    const cutoff = replayCutoffOf(this.chart.chartIndex)
    if (cutoff === undefined) return candles
    const series = { symbol, timeframe: this.chart.session.timeframe }
    let count = countBefore(candles, cutoff)
    // `countBefore` goes by when bars begin, this loop by when they end. If five bars begin before
    // the cutoff and the fifth ends after it, the count falls from 5 to 4.
    while (count > 0 && barEndTime(series, candles[count - 1]!) > cutoff) count--
    return candles.slice(0, count)
  }

  /** Extends each line as far back as the chart itself reaches. */
  private reachBack(): void {
    const firstTime = this.chart.controller.getViewport().getAllCandles().at(0)?.time
    // Each call reads at most one page per entry. Its answer leads back here through `follow`, so
    // paging goes on until the line reaches `firstTime`, runs out of bars or has to wait after a
    // failure.
    if (firstTime !== undefined) for (const bars of this.cache.values()) void bars.reachBack(firstTime)
  }
}
