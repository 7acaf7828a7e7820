import type { HostedChart } from '#chart/host/HostedChart.ts'
import { clearIndicatorCache } from '#chart/host/indicators/indicatorCode.ts'
import { getResearchCandles } from '#market-data/charts/research/useResearchCandles.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { armScissors } from './armScissors.ts'
import { replaySituationOf, watchShownSession, type ReplaySituation } from './shownSession.ts'

/** Fast steps clear the indicator cache once. */
const CACHE_CLEAR_DELAY_MS = 100
/** At the right of a question's last bar, the lines of a trade have their labels. */
const TRAINING_ROOM = { px: 160, maxShareOfPlot: 0.4 }
/** A question begins with at least so much of its past in view. On a phone that takes narrower candles. */
const TRAINING_PAST_BARS = 40

interface CursorPosition {
  /** Names the replayed series. */
  seriesKey: string
  /** The time of the replay's own bar. The bars that a drill reveals come after it, and do not move the view. */
  barTime: number | null
  index: number
}

const log = createLogger('ChartReplay')

/** Clips the chart at the replay's bar and keeps that bar in view. Before there is one, a click chooses it. */
export class ReplayCursor extends Owner {
  private readonly scissors = this.own(new Slot())
  private readonly cacheClearing = new Timer()
  private situation: ReplaySituation = 'live'
  private position: CursorPosition | undefined
  /** The time of the bar that was cut. The user is looking at it, so the view does not scroll. */
  private scissorTime: number | undefined

  constructor(private readonly chart: HostedChart) {
    super()
    this.own(() => this.cacheClearing.clear())
    this.own(watchShownSession(chart, () => this.follow()))
  }

  private follow(): void {
    const { controller, chartIndex, legend } = this.chart
    const situation = replaySituationOf(chartIndex)
    if (situation === this.situation && situation !== 'active') return
    this.situation = situation
    if (situation === 'selecting') this.scissors.set(armScissors(controller, (index) => this.cut(index)))
    else this.scissors.clear()

    if (situation === 'active') {
      this.clip()
    } else {
      this.position = this.scissorTime = undefined
      this.cacheClearing.clear()
      controller.getContext().analyses?.setAdvancedIndicatorCandles(situation === 'rebasing' ? [] : null)
      controller.setReplayClipIndex(-1, situation === 'selecting')
    }
    legend.refresh()
  }

  private clip(): void {
    const { controller, chartId, session } = this.chart
    const { replayCursorTime: barTime, replayIndex: index, replaySnapshot } = useAppStore.getState()
    const { candles } = getResearchCandles(chartId)
    controller.getContext().analyses?.setAdvancedIndicatorCandles(candles)
    controller.setReplayClipIndex(candles.length - 1)

    const previous = this.position
    const seriesKey = [session.symbol?.code, session.timeframe, replaySnapshot?.candles[0]?.time].join(':')
    this.position = { seriesKey, barTime, index }
    if (barTime !== this.scissorTime) {
      this.scissorTime = undefined
      if (barTime !== previous?.barTime)
        this.moveView(index, previous?.seriesKey === seriesKey ? index - previous.index : NaN)
    }
    this.cacheClearing.start(CACHE_CLEAR_DELAY_MS, () => clearIndicatorCache(session.symbol))
  }

  /** `step` is NaN when the cursor comes from another series. */
  private moveView(index: number, step: number): void {
    const { controller } = this.chart
    const { replayTrainingMode } = useAppStore.getState()
    if (!replayTrainingMode) return void controller.placeReplayCursor(index, Math.abs(step) === 1)
    const plotPx = controller.getViewport().getChartWidth()
    const roomPx = Math.min(TRAINING_ROOM.px, TRAINING_ROOM.maxShareOfPlot * plotPx)
    if (Number.isNaN(step)) this.showPast(index, roomPx / plotPx)
    controller.placeReplayCursor(index, step >= -1, roomPx)
  }

  private showPast(index: number, roomShare: number): void {
    const slots = Math.ceil(TRAINING_PAST_BARS / (1 - roomShare))
    const start = index + 1 - TRAINING_PAST_BARS
    this.chart.controller.navigate((viewport) => {
      if (start >= 0 && viewport.getVisibleCandleCount() < slots) viewport.setRange(start, start + slots - 1)
    })
  }

  private cut(index: number): void {
    const viewport = this.chart.controller.getViewport()
    this.scissorTime = viewport.getAllCandles().time[index]!
    // The view is not frozen here: a price range that was fitted to the later bars would tell where they go.
    viewport.setClipIndex(index)
    // Derived elements show bars from outside the viewport's window, in which nothing would be left.
    this.chart.controller.placeReplayCursor(index)
    useAppStore.getState().setReplayIndex(index)
    log.info('✂ 剪断K线', index, new Date(this.scissorTime).toISOString())
  }
}
