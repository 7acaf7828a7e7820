import type { RedrawAfter } from '#chart/engine/assembly/createChartRenderers.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { AnalysesPainter } from '#chart/engine/parts.ts'
import { showsAnalyses } from '#packages/core/analysis/AnalysesState.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { Point } from '#packages/core/math/Point.ts'

const RETRY_DELAY_MS = 10_000

const log = createLogger('Analyses')

/** Stands for `AnalysesRenderer` on both threads, and loads it when an analysis is first shown. */
export class LazyAnalysesPainter implements AnalysesPainter {
  private loaded: AnalysesPainter | undefined
  /**
   * Stays true during the wait after a failure, so that frames drawn meanwhile start no second
   * import.
   */
  private isRequested = false

  constructor(
    private readonly context: PassContext,
    private readonly redrawAfter: RedrawAfter,
  ) {}

  drawFills = () => this.painter?.drawFills()
  drawAnalyses = () => this.painter?.drawAnalyses()
  drawLegend = () => this.painter?.drawLegend()
  drawOverlay = () => this.painter?.drawOverlay()
  hasTooltip = () => this.painter?.hasTooltip() ?? false
  chanLunSignalAt = (point: Point) => this.painter?.chanLunSignalAt(point)
  getDowTheoryLegend = () => this.painter?.getDowTheoryLegend()

  private get painter(): AnalysesPainter | undefined {
    if (!showsAnalyses(this.context)) {
      // A load that has failed does not wait for its next try when an analysis is switched on again.
      this.isRequested = !!this.loaded
      return undefined
    }
    // load() sets the flag before its first await, so the very next call already finds it set.
    if (!this.isRequested) this.redrawAfter(this.load())
    return this.loaded
  }

  private async load(): Promise<void> {
    this.isRequested = true
    try {
      const { AnalysesRenderer } = await import('./AnalysesRenderer.ts')
      // Switching off and on during a load starts another one. The painter that arrived first is
      // kept.
      this.loaded ??= new AnalysesRenderer(this.context)
    } catch (error) {
      log.warn('The painters of the analyses are not loaded yet.', messageOf(error))
      // The promise given to redrawAfter settles only after this wait, when the flag allows a new
      // try.
      await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS))
      this.isRequested = !!this.loaded
    }
  }
}
