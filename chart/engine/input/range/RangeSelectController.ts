import { t } from '#app/i18n/i18n.ts'
import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { callGuarded } from '#chart/engine/context/guardCallbacks.ts'
import type { Gesture } from '#chart/engine/input/gestures/Gesture.ts'
import { setCursor } from '#chart/engine/input/pointer/Pointer.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { isBarRange, type BarRange } from './BarRange.ts'
import { RangeDrag } from './RangeDrag.ts'

const RANGE_PREVIEW_COLOR = '#5b5ef4'

interface Request {
  onDone(range: BarRange | null): void
  owner: unknown
  /** The drag is absent while the request waits for the press. */
  drag?: Gesture
}

/**
 * Lets a caller have the user pick a range of bars. Its callback runs exactly once, however the selection ends. An
 * `owner` is any token: a caller that passes one ends only its own selection, and clears only its own highlight.
 */
export class RangeSelectController extends Owner {
  private request: Request | undefined
  /** The id and owner of the highlight that was shown last. */
  private preview: { previewId: number; owner: unknown } = { previewId: 0, owner: undefined }

  constructor(private readonly context: ChartContext) {
    super()
    this.own(() => this.cancel())
  }

  isActive(): boolean {
    return this.request !== undefined
  }

  isArmed(): boolean {
    return this.isActive() && !this.request?.drag
  }

  /** Starts a selection with the next press. An earlier caller that is still waiting gets null. */
  begin(onDone: Request['onDone'], owner?: unknown): void {
    const request = { onDone, owner }
    if (this.isDisposed) return answer(request, null)
    const earlier = this.request
    if (earlier) this.clearHighlight()
    this.replaceRequest(request)
    if (earlier) answer(earlier, null)
  }

  /** Cancels the owner's selection and clears its highlight. Without an owner it does so for any caller. */
  cancel(owner?: unknown): void {
    if (this.request && (owner == null || owner === this.request.owner)) this.finish(this.request, null, owner)
  }

  /** Returns the drag that this press begins, if a selection is waiting for one. */
  press(point: Point): Gesture | undefined {
    const { request } = this
    if (!request || request.drag) return undefined
    request.drag = new RangeDrag(this.context, point, {
      onPreview: (start, end) => this.showPreview(start, end, request.owner),
      onEnd: (range) => this.finish(request, range, request.owner),
    })
    return request.drag
  }

  clearHighlightIfOwned(owner: unknown): boolean {
    if (!this.showsPreviewOf(owner)) return false
    this.clearHighlight()
    return true
  }

  /** Shows an earlier selection again, unless one is running or somebody else's highlight shows. */
  restoreHighlightIfAvailable(start: number, end: number, owner: unknown): boolean {
    const { viewport, patternHighlightRange: shown } = this.context
    if (this.isActive() || !isBarRange(viewport.getAllCandles(), start, end)) return false
    if (shown && !this.showsPreviewOf(owner)) return false
    if (shown?.start !== start || shown.end !== end) this.showPreview(start, end, owner)
    return true
  }

  private finish(request: Request, range: BarRange | null, owner: unknown): void {
    this.replaceRequest(undefined)
    if (range) this.showPreview(range.startIndex, range.endIndex, owner)
    else if (owner == null) this.clearHighlight()
    else this.clearHighlightIfOwned(owner)
    answer(request, range)
  }

  private replaceRequest(next: Request | undefined): void {
    const drag = this.request?.drag
    this.request = next
    drag?.dispose()
    setCursor(this.context)
  }

  private showsPreviewOf(owner: unknown): boolean {
    const { preview } = this
    return (
      owner != null && owner === preview.owner && this.context.patternHighlightRange?.previewId === preview.previewId
    )
  }

  private showPreview(start: number, end: number, owner: unknown): void {
    const previewId = this.preview.previewId + 1
    const name = t('renderUi.rangeSelect.previewName')
    this.preview = { previewId, owner }
    this.context.patternHighlightRange = { start, end, color: RANGE_PREVIEW_COLOR, name, type: 'neutral', previewId }
    this.context.redraw()
  }

  private clearHighlight(): void {
    this.context.patternHighlightRange = null
    this.context.redraw()
  }
}

function answer(request: Request, range: BarRange | null): void {
  callGuarded('A range selection', () => request.onDone(range))
}
