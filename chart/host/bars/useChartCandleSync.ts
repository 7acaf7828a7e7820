import { t } from '#app/i18n/i18n.ts'
import { useChartFeed, type HostedChart } from '#chart/host/HostedChart.ts'
import {
  isReplayProjection,
  replaySituationOf,
  shownSessionOf,
  watchShownSession,
} from '#chart/host/replay/shownSession.ts'
import { TimeframeAnchor } from '#chart/host/timeframe/TimeframeAnchor.ts'
import { priceBasisOf } from '#market-data/bars/Series.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'
import { showsSymbol } from '#state/workspace/sessions/sessionSeries.ts'
import { reportRender } from './reportRender.ts'

/** The bars that the engine was last given. The list may have changed in place since, so its ends are kept apart. */
interface AppliedBars {
  candles: readonly Candle[]
  dataVersion: number
  length: number
  firstTime: number
  lastTime: number
}

const log = createLogger('ChartCandleSync')

/** The one path by which a chart's instrument, timeframe and bars reach its engine. */
export function useChartCandleSync(chart: HostedChart): void {
  useChartFeed(chart, startCandleSync)
}

const startCandleSync = (chart: HostedChart) => new CandleSync(chart)

/**
 * Applies each change of the shown session with the cheapest operation that is still right. A session changes its list
 * in place only at the tail, so the same list means a patch, however many writes came between two looks at it.
 */
class CandleSync extends Owner {
  private readonly anchor: TimeframeAnchor
  private series: ChartSession | undefined
  private applied: AppliedBars | undefined
  /** What decides the prices of the bars that were set last, such as their adjustment. */
  private priceBasis: string | undefined

  constructor(private readonly chart: HostedChart) {
    super()
    this.anchor = this.own(new TimeframeAnchor(chart))
    this.own(watchShownSession(chart, () => this.sync()))
  }

  private sync(): void {
    const { chart, applied } = this
    const session = shownSessionOf(chart)
    chart.controller.setReplayMode(replaySituationOf(chart.chartIndex) !== 'live')
    const isOtherSeries = this.adoptSeries(session)
    if (isOtherSeries) this.applied = undefined
    if (isOtherSeries || session.candles !== applied?.candles || session.dataVersion !== applied.dataVersion) {
      this.applyOrReplace(session)
      chart.noticeChanges()
    }
    this.anchor.followSession(session)
  }

  /** The engine must know instrument and timeframe before it gets their bars. Returns whether either is another. */
  private adoptSeries(session: ChartSession): boolean {
    const { controller } = this.chart
    const { symbol, timeframe } = session
    const previous = this.series
    this.series = session
    const isOtherSymbol = !previous || !showsSymbol(previous, symbol)
    const isOtherSeries = isOtherSymbol || previous.timeframe !== timeframe

    if (isOtherSymbol) {
      this.anchor.cancel()
      controller.setLegendContext(null)
    } else if (isOtherSeries) {
      this.anchor.capture(previous.timeframe)
    }
    if (symbol && symbol !== previous?.symbol) {
      const { code, name, market, type, kind, sessionProfile, category } = symbol
      controller.setSymbol(code, name, market, type, kind, sessionProfile, category)
    }
    if (isOtherSeries) controller.setTimeframe(timeframe)
    return isOtherSeries
  }

  private applyOrReplace(session: ChartSession): void {
    const { chart } = this
    const { candles, dataVersion, symbol, timeframe, lastMutation } = session
    try {
      this.apply(session)
    } catch (error) {
      reportRender(chart.controller, session, { error })
      const symbolKey = symbol && toQualifiedCode(symbol)
      const details = { symbolKey, timeframe, mode: lastMutation?.mode, error: messageOf(error) }
      log.error('K 线同步失败，尝试全量 setCandles fallback', details)
      if (!this.replaceAfterFailure(candles)) return
    }
    // Only the first bars of a series are reported, or every tick would send an event.
    if (candles.length > 0 && !this.applied?.length) reportRender(chart.controller, session)
    const [firstTime, lastTime] = [candles[0]?.time ?? NaN, candles.at(-1)?.time ?? NaN]
    this.applied = { candles, dataVersion, length: candles.length, firstTime, lastTime }
    if (chart.status.getState().renderError) chart.status.setState({ renderError: null })
  }

  private apply({ candles, dataVersion, lastMutation, symbol, timeframe, noMoreHistory }: ChartSession): void {
    const { controller, chartIndex } = this.chart
    const applied = this.applied?.length ? this.applied : undefined
    if (candles.length === 0) return controller.setCandles([])
    // The old last bar goes along, because it may have got its final values before the next one began.
    if (candles === applied?.candles) return controller.updateLatestCandles(candles.slice(applied.length - 1))

    if (applied && lastMutation?.mode === 'prepend' && dataVersion === applied.dataVersion + 1) {
      const earlier = candles.slice(0, candles.length - applied.length)
      controller.prependCandles(earlier, { deferAdvancedRecalc: controller.isUserDragging() })
      log.debug(`增量同步: 头部追加 ${earlier.length} 根蜡烛`)
      return this.anchor.restore({ keptPosition: true })
    }

    const coversOldRange =
      !!applied && candles[0]!.time <= applied.firstTime && candles.at(-1)!.time >= applied.lastTime
    const keepPosition = !!applied && (coversOldRange || isReplayProjection(chartIndex))
    log.debug(`全量同步: ${candles.length} 条 K 线`, { keepPosition, mode: lastMutation?.mode })
    if (!keepPosition) this.anchor.freeze()
    controller.setCandles(candles, keepPosition)
    // The engine forgets it with the bars that it had.
    if (noMoreHistory) controller.markNoMoreHistory()
    // The time stays where it is, but adjusted prices may be several times as high as those that were shown.
    const priceBasis = symbol ? priceBasisOf(symbol, timeframe) : undefined
    if (keepPosition && priceBasis !== this.priceBasis) controller.resetPriceScale()
    this.priceBasis = priceBasis
    this.anchor.restore({ keptPosition: keepPosition })
  }

  private replaceAfterFailure(candles: readonly Candle[]): boolean {
    this.anchor.cancel()
    try {
      this.chart.controller.setCandles(candles, false)
      log.warn('K 线同步已回退为全量 setCandles')
      return true
    } catch (error) {
      log.error('全量 setCandles fallback 仍失败', error)
      this.applied = undefined
      this.chart.status.setState({ renderError: messageOf(error) || t('chartUi.indicatorHooks.renderFailed') })
      return false
    }
  }
}
