import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import type { ChartController } from '#chart/engine/ChartController.ts'
import type { ChartViewport } from '#chart/engine/viewport/ChartViewport.ts'
import { firstShownTime, loadBackTo, UNREACHED_TEXTS, type Reach } from '#chart/host/bars/loadBackTo.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { NavigationCommands } from './chartCommands.ts'

const PAN_STEP_PX = 50
/** How long the arrow at a trade is shown. */
const ARROW_MS = 4000
const PATTERN_COLOR = '#5b5ef4'

type Landing = Exclude<Reach, 'overtaken'>

type Payload<Name extends keyof NavigationCommands> = Partial<NavigationCommands[Name]>

/** Handles the navigation commands for one chart. A command that is incomplete, or finds no bars, is dropped. */
export class ChartNavigation extends Owner {
  /** Counts the jumps. One that still waits for history ends when another has begun, or the series has changed. */
  private jumpCount = 0

  constructor(private readonly chart: HostedChart) {
    super()
    const { controller } = chart
    this.answer('chart:zoom', ({ delta }) => isFiniteNumber(delta) && controller.zoomByDelta(delta))
    this.answer('chart:pan', (payload) => this.pan(payload))
    this.answer('chart:resetZoom', () => this.jump(() => controller.resetView()))
    this.answer('chart:scrollToLatest', () => this.jump((viewport) => viewport.scrollToLatest()))
    this.answer('chart:scrollToEarliest', () => this.jump((viewport) => viewport.scrollToEarliest()))
    this.answer('chart:scrollToBar', (payload) => this.scrollToBar(payload))
    this.answer('chart:set-range', (payload) => this.setRange(payload))
    this.answer('education:highlightPattern', (payload) => this.highlightPattern(payload))
    const readSeries = () => [canonicalSymbolKey(chart.session.symbol), chart.session.timeframe]
    this.own(watchWorkspace(readSeries, () => this.jumpCount++))
  }

  private get bars() {
    return this.chart.controller.getViewport().getAllCandles()
  }

  private answer<Name extends keyof NavigationCommands>(name: Name, run: (payload: Payload<Name>) => unknown): void {
    this.own(
      eventBus.on(name, (payload) => {
        const command: Payload<Name> & { chartIndex?: number } = (payload ?? {}) as Payload<Name>
        const { chartIndex = useAppStore.getState().activeChartIndex } = command
        if (chartIndex === this.chart.chartIndex && this.bars.length > 0) run(command)
      }),
    )
  }

  private pan({ direction, step = PAN_STEP_PX }: Payload<'chart:pan'>): void {
    const sign = direction === 'left' ? 1 : direction === 'right' ? -1 : 0
    if (!isFiniteNumber(step)) return
    this.navigate((viewport) => {
      viewport.pan(sign * step)
      viewport.finishPanning()
    })
  }

  private scrollToBar({ time, barIndex, flashDirection, flashColor }: Payload<'chart:scrollToBar'>): void {
    const hasTime = isFiniteNumber(time)
    if (!hasTime && !isFiniteNumber(barIndex)) return
    void this.jumpBackTo(hasTime ? time : Infinity, (viewport, reach) => {
      const last = this.bars.length - 1
      const target = clamp(Math.round(hasTime ? viewport.timeToIndex(time) : barIndex!), 0, last)
      const count = viewport.getVisibleCandleCount()
      const end = Math.min(last, Math.max(0, target - Math.floor(count / 2)) + count - 1)
      viewport.setRangePreserveZoom(Math.max(0, end - count + 1), end)
      if (!flashDirection) return
      // The arrow would point at the oldest bar as if the trade had been there.
      if (reach !== 'reached') return void notify.info(t(UNREACHED_TEXTS[reach]))
      this.chart.controller.flashArrowAtIndex(target, flashDirection, { color: flashColor, stayMs: ARROW_MS })
    })
  }

  private setRange({ startTime, endTime }: Payload<'chart:set-range'>): void {
    if (!isFiniteNumber(startTime) || !isFiniteNumber(endTime)) return
    const [from, to] = [Math.min(startTime, endTime), Math.max(startTime, endTime)]
    void this.jumpBackTo(from, (viewport) => {
      const indexOf = (time: number) => clamp(viewport.timeToIndex(time), 0, this.bars.length - 1)
      // A range of one or two bars would fill the plot with them.
      if (indexOf(to) - indexOf(from) < 2) this.chart.controller.scrollToIndex(indexOf(from))
      else viewport.setRange(indexOf(from), indexOf(to))
    })
  }

  private highlightPattern({ start, end, label = '', confidence = 0 }: Payload<'education:highlightPattern'>): void {
    if (!isFiniteNumber(start) || !isFiniteNumber(end)) return
    const { controller } = this.chart
    const name = `${label} (${Math.round(confidence * 100)}%)`
    controller.setPatternHighlightRange({ start, end, color: PATTERN_COLOR, type: 'neutral', name, isClosable: true })
    this.jump(() => controller.scrollToIndex(Math.floor((start + end) / 2)))
    controller.startPatternHighlightAnim()
    // This arrow stays with the highlight.
    controller.flashArrowAtIndex(end, 'neutral')
  }

  /**
   * Moves when the bars reach back to `timeMs`, or as far as they go. With the bars at hand it moves at once. While they
   * load, the chart shows its oldest ones, and once the user has moved it from there, it stays with them.
   */
  private async jumpBackTo(timeMs: number, move: (viewport: ChartViewport, reach: Landing) => void): Promise<void> {
    const jump = ++this.jumpCount
    let reach: Reach = 'reached'
    if (timeMs < this.bars.time[0]!) {
      let firstShown: number | undefined
      const isInPlace = () => firstShown === undefined || firstShown === firstShownTime(this.chart)
      const isWanted = () => jump === this.jumpCount && !this.isDisposed && isInPlace()
      const beforePage = () => {
        this.chart.controller.scrollToIndex(0)
        firstShown = firstShownTime(this.chart)
      }
      reach = await loadBackTo(this.chart, timeMs, { isWanted, beforePage })
    }
    if (reach !== 'overtaken') this.navigate((viewport) => move(viewport, reach))
  }

  private jump(move: (viewport: ChartViewport) => void): void {
    this.jumpCount++
    this.navigate(move)
  }

  private navigate(move: (viewport: ChartViewport) => void): void {
    const { controller } = this.chart
    controller.navigate(move)
    controller.ensureEarlierHistory()
  }
}

/** Leaves the highlights of others alone, such as the bars that a question is about. */
export function clearPatternHighlight(controller: ChartController): void {
  if (!controller.getContext().patternHighlightRange?.isClosable) return
  controller.setPatternHighlightRange(null)
  controller.clearPatternEnhancements()
}
