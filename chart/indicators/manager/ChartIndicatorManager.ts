import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import type { FrameContext } from '#chart/engine/assembly/createChartRenderers.ts'
import type {
  OverlayIndicatorEntry,
  OverlayInput,
  SubIndicatorEntry,
  SubIndicatorInput,
} from '#chart/engine/context/records.ts'
import type { IndicatorManagerPart } from '#chart/engine/parts.ts'
import { isPriceSeries } from '#chart/indicators/catalogue/isPriceSeries.ts'
import { isLineVisible } from '#chart/indicators/strokes/Pen.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import type { VolumeProfileParams } from '#packages/core/indicators/VolumeProfileParams.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { valueTagRoom } from '#chart/indicators/value-tags/valueTagRoom.ts'
import { ResultPlacer } from './ResultPlacer.ts'

type Entry = OverlayIndicatorEntry & Partial<SubIndicatorEntry>

/**
 * Resolves once the painters have loaded. It tries until then. A chart with a render worker needs them only when the
 * page stands in for it, so there they may load later.
 */
export type LoadIndicatorPainters = (chart: { hasWorker: boolean }) => Promise<(context: FrameContext) => void>

let managerCount = 0

/**
 * The one way by which computed indicators reach a chart. It puts them on their bars, stores them in the context,
 * keeps the price range in step, and asks for a frame when anything has changed. It neither computes nor draws.
 */
export class ChartIndicatorManager extends Owner implements IndicatorManagerPart {
  /** Sets this chart's requests to the analysis workers apart from those of other charts. */
  readonly workerScope = `chart-indicators-${++managerCount}`

  private readonly placer: ResultPlacer
  /** The entries as the host gave them. The context holds the versions that are aligned to its bars. */
  private givenOverlays: readonly OverlayIndicatorEntry[] = []
  private givenSubs: readonly SubIndicatorEntry[] = []

  constructor(
    private readonly context: ChartContext,
    private loadPainters?: LoadIndicatorPainters,
  ) {
    super()
    this.placer = new ResultPlacer(context.viewport.getAllCandles())
    this.own(() => (this.givenOverlays = this.givenSubs = []))
  }

  /** Replaces both lists. Giving what the chart already shows costs no copy, no layout and no frame. */
  setAllIndicators(overlays: readonly OverlayInput[], subs: readonly SubIndicatorInput[]): void {
    this.givenOverlays = overlays.map((overlay) => ('result' in overlay ? { ...overlay } : { result: overlay }))
    this.givenSubs = subs.map((sub) => ({ ...sub, title: sub.title ?? '' }))
    this.syncToBars()
  }

  setOverlayIndicators(overlays: readonly OverlayInput[]): void {
    this.setAllIndicators(overlays, this.givenSubs)
  }

  setSubIndicators(subs: readonly SubIndicatorInput[]): void {
    this.setAllIndicators(this.givenOverlays, subs)
  }

  syncToBars(): void {
    if (this.isDisposed) return
    const { context } = this
    const { overlayIndicators: oldOverlays, subIndicators: oldSubs } = context
    const overlays = (context.overlayIndicators = keepUnchanged(oldOverlays, this.placeAll(this.givenOverlays)))
    const subs = (context.subIndicators = keepUnchanged(oldSubs, this.placeAll(this.givenSubs)))
    // The bars may have come since the overlays did.
    context.viewport.setRightLabelWidth(valueTagRoom(context, overlays))
    if (overlays === oldOverlays && subs === oldSubs) return

    if (overlays.length > 0 || subs.length > 0) this.addPainters()

    if (overlays !== oldOverlays) this.syncViewportSupplementalPrices()
    if (isStructureChanged(oldSubs, subs)) this.layOutPanels()
    context.redraw()
  }

  /** A chart that has them from the start needs none. */
  private addPainters(): void {
    const { context } = this
    if (context.renderers.indicatorRenderer || !this.loadPainters) return
    void this.loadPainters({ hasWorker: !!context.workerBridge }).then((addIndicatorPainters) => {
      if (this.isDisposed) return
      addIndicatorPainters(context)
      context.redraw()
    })
    this.loadPainters = undefined
  }

  /** Lets the prices of the overlays that show widen the automatic price range. */
  syncViewportSupplementalPrices(): void {
    const { viewport, overlayIndicators } = this.context
    const sources = overlayIndicators
      .filter(({ config }) => config?.visible !== false)
      .flatMap(({ config, result }) =>
        Object.entries(result.values).filter(
          ([name], position) => isLineVisible(config, position) && isPriceSeries(result.type, name),
        ),
      )
      .map(([, values]) => ({ values }))
    viewport.setSupplementalPriceSources(sources)
  }

  getShowVolumeProfile(): boolean {
    return this.context.showVolumeProfile
  }

  setShowVolumeProfile(show: boolean): void {
    if (show === this.context.showVolumeProfile) return
    this.context.showVolumeProfile = show
    this.context.redraw()
  }

  /** Settings that are not named keep their values. */
  setVolumeProfileParams(changes: Partial<VolumeProfileParams>): void {
    const { context } = this
    const params = { ...context.volumeProfileParams, ...changes }
    if (JSON.stringify(params) === JSON.stringify(context.volumeProfileParams)) return
    context.volumeProfileParams = params
    context.redraw()
  }

  private placeAll<Entry extends OverlayIndicatorEntry>(entries: readonly Entry[]): Entry[] {
    return entries.map((entry) => ({ ...entry, result: this.placer.place(entry.result, entry.firstBarTime) }))
  }

  /** Lays the panels out again. A panel that is being dragged may change its index or disappear. */
  private layOutPanels(): void {
    const { context } = this
    const dragged = context.subPanelDragging && context.subPanels[context.subPanelDragging.panelIndex]
    context.renderPipeline.updateLayout()
    if (!dragged) return
    const panelIndex = context.subPanels.findIndex(({ type }) => type === dragged.type)
    context.subPanelDragging = panelIndex < 0 ? null : { panelIndex }
  }
}

/**
 * Returns `next`, reusing the stored object for every entry that draws the same. Returns `stored` itself when all do.
 */
function keepUnchanged<Kept extends Entry>(stored: readonly Kept[], next: readonly Kept[]): readonly Kept[] {
  const kept = next.map((entry) => stored.find((old) => drawsTheSame(old, entry)) ?? entry)
  return kept.length === stored.length && kept.every((entry, i) => entry === stored[i]) ? stored : kept
}

/** Whether the legend gets other rows or the panels another layout. New values or colours alone do not count. */
function isStructureChanged(stored: readonly Entry[], next: readonly Entry[]): boolean {
  return stored.length !== next.length || next.some((entry, i) => structureOf(entry) !== structureOf(stored[i]!))
}

function structureOf({ type, title, result, config }: Entry): string {
  const hasValues = Object.values(result.values).some(({ length }) => length > 0)
  return [type, title, result.type, config?.visible !== false, config?.origin?.layerId, hasValues].join('|')
}

function drawsTheSame(a: Entry, b: Entry): boolean {
  return hasSameSeries(a.result, b.result) && settingsOf(a) === settingsOf(b)
}

function hasSameSeries(a: IndicatorResult, b: IndicatorResult): boolean {
  const names = Object.keys(a.values)
  return (
    a.type === b.type &&
    names.length === Object.keys(b.values).length &&
    names.every((name) => a.values[name] === b.values[name])
  )
}

function settingsOf({ type, title, colors, config }: Entry): string {
  return JSON.stringify([type, title, colors, config])
}
