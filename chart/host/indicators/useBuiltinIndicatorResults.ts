import type { SignatureProgress } from '#chart/indicators/engine/computeCandleSignature.ts'
import { localeStore } from '#app/i18n/i18n.ts'
import type { SubIndicatorInput } from '#chart/engine/context/records.ts'
import { useChartFeed, type HostedChart } from '#chart/host/HostedChart.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { indicatorPanelTitle } from '#chart/indicators/catalogue/indicatorNames.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isAdvancedIndicatorType } from '#state/workspace/charts/indicatorLists.ts'
import type { IndicatorResults } from './computeIndicators.ts'
import { loadedIndicatorCode, loadIndicatorCode } from './indicatorCode.ts'
import { indicatorsOnChart } from './indicatorsOnChart.ts'

/** A tick does not restart this wait, or the indicators of a busy market would never move. */
const LIVE_UPDATE_DELAY_MS = 100
const DEPRECATED_TYPE = 'ICT'

/** The results, keyed by the `keyOf` of their entries. */
type ShownResults = Map<string, { result: IndicatorResult; firstBarTime: number }>

const log = createLogger('ChartIndicators')
const workspace = useAppStore.getState

/** Keeps the workspace's built-in indicators computed on the bars that the chart shows. */
export function useBuiltinIndicatorResults(chart: HostedChart): void {
  useChartFeed(chart, startIndicatorFeed)
}

const startIndicatorFeed = (chart: HostedChart) => new IndicatorFeed(chart)

class IndicatorFeed extends Owner {
  private readonly liveTimer = new Timer()
  /** Set while the workers compute. */
  private poolRun: AbortController | undefined
  private shown: ShownResults = new Map()
  private computedOn = { generation: -1, version: -1, length: 0 }
  /** The bars of `computedOn`. The steps of a slider share one copy. */
  private barsCopy: BarColumns | undefined
  private listedTypes: string[] = []
  private readonly signatures = new Map<string, SignatureProgress>()

  constructor(private readonly chart: HostedChart) {
    super()
    this.own(() => this.cancel())
    this.own(chart.barsChanged.add(() => this.followBars()))
    const readInputs = () => [workspace().indicators, chart.session.timeframe]
    this.own(watchWorkspace(readInputs, () => this.followList()))
    // Some panels are titled in the interface language.
    this.own(localeStore.subscribe(() => this.run()))
  }

  /** An indicator that is added again begins with an open panel. */
  private followList(): void {
    const types = workspace().indicators.map(({ type }) => type)
    const removed = this.listedTypes.filter((type) => !types.includes(type))
    this.listedTypes = types
    this.run()
    for (const type of removed) this.chart.controller.expandPanel(type)
  }

  private get bars() {
    return this.chart.controller.getViewport().getAllCandles()
  }

  private followBars(): void {
    const { generation, version, length } = this.bars
    if (generation !== this.computedOn.generation || length !== this.computedOn.length) return this.run()
    if (version === this.computedOn.version || this.liveTimer.isPending || this.poolRun) return
    this.liveTimer.start(LIVE_UPDATE_DELAY_MS, () => this.run())
  }

  private cancel(): void {
    this.liveTimer.clear()
    this.poolRun?.abort()
    this.poolRun = undefined
  }

  private run(): void {
    if (this.isDisposed) return
    this.cancel()
    if (this.bars.generation !== this.computedOn.generation) this.signatures.clear()
    if (this.bars.version !== this.computedOn.version) this.barsCopy = undefined
    this.computedOn = this.bars.mark()
    removeDeprecatedIndicator()
    const entries = indicatorsOnChart(this.chart).filter(({ type }) => type !== 'VOL' && !isAdvancedIndicatorType(type))
    const report = (error: unknown) => log.warn('指标计算失败:', error)
    // The panels take their places at once, so that the chart is not laid out again when the results come.
    if (entries.length === 0 || this.bars.length === 0) return this.show(entries, new Map())
    if (loadedIndicatorCode()) return void this.compute(entries).catch(report)
    this.show(entries, new Map())
    loadIndicatorCode().then(() => this.run(), report)
  }

  private async compute(entries: IndicatorConfig[]): Promise<void> {
    const run = new AbortController()
    const bars = (this.barsCopy ??= copyBars(this.bars))
    const symbolKey = this.chart.session.symbol?.code ?? ''
    const { results, pooled } = loadedIndicatorCode()!.computeIndicators({
      entries,
      bars,
      symbolKey,
      signal: run.signal,
      signatures: this.signatures,
    })
    // The engine shows an earlier result only while the bars that it came from are still the chart's.
    const merge = (fresh: IndicatorResults): ShownResults =>
      new Map([
        ...this.shown,
        ...[...fresh].map(
          ([entry, result]) => [keyOf(entry, entries), { result, firstBarTime: bars.time[0]! }] as const,
        ),
      ])
    this.show(entries, merge(results))
    if (!pooled) return

    this.poolRun = run
    try {
      const answers = await pooled
      if (!run.signal.aborted) this.show(entries, merge(answers))
    } catch (error) {
      if (!run.signal.aborted) throw error
    } finally {
      if (this.poolRun === run) {
        this.poolRun = undefined
        this.followBars()
      }
    }
  }

  private show(entries: IndicatorConfig[], results: ShownResults): void {
    const isVisible = ({ visible }: IndicatorConfig) => visible !== false
    const keys = new Set(entries.filter(isVisible).map((entry) => keyOf(entry, entries)))
    this.shown = new Map([...results].filter(([key]) => keys.has(key)))
    const overlays: SubIndicatorInput[] = []
    const panels: SubIndicatorInput[] = []
    for (const config of entries) {
      const { type } = config
      const defaults = createIndicatorInstance(type)
      const colors = config.style.colors.length > 0 ? config.style.colors : defaults.style.colors
      const title = indicatorPanelTitle(type)
      const input = {
        type,
        title,
        config,
        colors,
        result: { type, values: {} },
        ...this.shown.get(keyOf(config, entries)),
      }
      // A hidden overlay keeps its row in the legend, where it can be shown again.
      if (defaults.panelId === 'main') overlays.push(input)
      else if (isVisible(config)) panels.push(input)
    }
    this.chart.controller.setAllIndicators(overlays, panels)
    this.chart.legend.refresh()
  }
}

/** A type may occur more than once: in a layer of the agent beside the user's own, or twice in one list. */
function keyOf(entry: IndicatorConfig, entries: readonly IndicatorConfig[]): string {
  const layerId = entry.origin?.layerId
  const twins = entries.filter(({ type, origin }) => type === entry.type && origin?.layerId === layerId)
  return `${entry.type}|${layerId ?? ''}|${twins.indexOf(entry)}`
}

function removeDeprecatedIndicator(): void {
  if (!workspace().indicators.some(({ type }) => type === DEPRECATED_TYPE)) return
  log.warn('检测到已废弃的 ICT 指标配置，正在自动清理')
  workspace().removeIndicator(DEPRECATED_TYPE)
}

/** The engine changes its bars in place, and a job may wait for a worker. */
function copyBars({ length, time, open, high, low, close, volume }: BarColumns): BarColumns {
  return {
    length,
    time: time.slice(),
    open: open.slice(),
    high: high.slice(),
    low: low.slice(),
    close: close.slice(),
    volume: volume.slice(),
  }
}
