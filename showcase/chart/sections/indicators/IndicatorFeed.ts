/*
 * Watches a chart's bars and, when their version changes, computes the visible indicators and
 * shows them on the chart. The constructor draws what `latest` already holds and tries a first
 * batch at once; after that the timer drives `refresh`, which goes through `compute` to `show` and
 * `onResults`. The options are fixed, so a changed list of configs needs a new feed. Disposal
 * stops the timer and aborts the pool's work.
 */
import { indicatorPanelTitle } from '#chart/indicators/catalogue/indicatorNames.ts'
import type { ChartController } from '#chart/engine/ChartController.ts'
import type { SubIndicatorEntry } from '#chart/engine/context/records.ts'
import { showEntries } from '#chart/indicators/computeEntry.testing.ts'
import { computeCandleSignature } from '#chart/indicators/engine/computeCandleSignature.ts'
import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { calculateIndicatorsParallel } from '#chart/indicators/pool/calculateIndicatorsParallel.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'

/** How often the feed looks whether the bars have changed. */
const WATCH_INTERVAL_MS = 50

export const COMPUTE_PLACES = ['pool', 'page'] as const

interface FeedOptions {
  configs: readonly IndicatorConfig[]
  place: (typeof COMPUTE_PLACES)[number]
  /** The chart shows results for these instances. */
  onResults: () => void
}

type Computed = Pick<SubIndicatorEntry, 'result' | 'firstBarTime'>

/** Keeps one list of instances computed on a chart's bars, one batch at a time, until it is disposed of. */
export class IndicatorFeed extends Owner {
  private readonly abort = new AbortController()
  private computedVersion = -1
  private isComputing = false

  /** `latest` is by type and outlives the feed, so that old lines stay until new ones come. */
  constructor(
    private readonly chart: ChartController,
    private readonly latest: Map<string, Computed>,
    private readonly options: FeedOptions,
  ) {
    super()
    const timer = setInterval(() => void this.refresh(), WATCH_INTERVAL_MS)
    this.own(() => clearInterval(timer))
    this.own(() => this.abort.abort())
    this.show()
    void this.refresh()
  }

  private async refresh(): Promise<void> {
    const bars = this.chart.getViewport().getAllCandles()
    const configs = this.options.configs.filter(({ visible }) => visible)
    // Bars that change during a batch aren't missed: their version differs from the recorded one,
    // so the first tick after the batch computes again.
    if (this.isComputing || bars.version === this.computedVersion) return
    // Recorded before the work starts, so a failed batch waits for the next change of the bars
    // instead of repeating every 50 ms.
    this.computedVersion = bars.version
    this.isComputing = true
    // Taken before the wait, so that it belongs to the bars the batch started on even if older
    // ones are prepended meanwhile.
    const firstBarTime = bars.time[0]
    const symbol = this.chart.getContext().currentSymbolCode
    try {
      const results = await this.compute(configs)
      // Results that come after disposal or for another symbol are dropped, because the next feed
      // draws from `latest`.
      if (this.isDisposed || symbol !== this.chart.getContext().currentSymbolCode) return
      results.forEach((result, i) => this.latest.set(configs[i]!.type, { result, firstBarTime }))
      this.show()
      this.options.onResults()
    } catch (error) {
      // Disposal aborts the jobs, so an error after it is expected and goes no further.
      if (!this.isDisposed) throw error
    } finally {
      this.isComputing = false
    }
  }

  private async compute(configs: readonly IndicatorConfig[]) {
    if (configs.length === 0) return []
    const candles = this.chart.getViewport().getAllCandles()
    const symbol = this.chart.getContext().currentSymbolCode
    const signature = computeCandleSignature(candles)
    if (this.options.place === 'page')
      return configs.map(({ type, params }) => indicatorEngine.calculate(type, candles, params, symbol, signature))
    const jobs = configs.map(({ type, params }) => ({ type, params, candles, symbol, signature }))
    return calculateIndicatorsParallel(jobs, this.abort.signal)
  }

  /** A hidden overlay keeps its row in the legend; a hidden panel goes. */
  private show(): void {
    const entries = this.options.configs
      .filter(({ visible, panelId }) => visible || panelId === 'main')
      .map((config) => {
        const { type, style, visible } = config
        // A hidden overlay gets empty values even if `latest` has some, and so does a type with no
        // results yet.
        const computed = (visible && this.latest.get(type)) || { result: { type, values: {} } }
        return { type, title: indicatorPanelTitle(type), config, colors: style.colors, ...computed }
      })
    showEntries(this.chart, entries)
  }
}
