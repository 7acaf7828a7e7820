import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import type { Point } from '#chart/engine/input/pointer/Pointer.ts'
import { ViewDrag } from './ViewDrag.ts'

/** A hand that moves sideways wobbles by this much. Smaller moves add up, so that a slow drag loses nothing. */
const VERTICAL_SLACK_PX = 1

/** Carries the bars along, and lets them coast. With `vertical` also a price range that the user has set by hand. */
export class PanDrag extends ViewDrag {
  readonly cursor = 'grabbing'
  override readonly carriesCrosshair = true
  private readonly last: Point

  constructor(
    context: ChartContext,
    start: Point,
    private readonly options: { vertical: boolean },
  ) {
    super(context, 'isDragging')
    this.last = { x: start.x, y: start.y }
  }

  move({ x, y }: Point): void {
    const { last } = this
    const { viewport, interaction } = this.context
    const version = viewport.getVersion()
    viewport.pan(x - last.x)
    viewport.recordPanVelocity(x - last.x)
    last.x = x
    if (Math.abs(y - last.y) > VERTICAL_SLACK_PX) {
      if (this.options.vertical && !viewport.getAutoScale()) viewport.panVertical(y - last.y)
      last.y = y
    }
    if (viewport.getVersion() !== version) interaction.showViewChange()
    // Pulling against the oldest bar moves nothing, and is the plainest wish for earlier ones.
    else interaction.ensureEarlierHistory()
  }

  protected override onRelease(): void {
    onPanEndWithInertia(this.context)
  }
}

/** The coast starts before the host is told, so that a host which then moves the chart stops it. */
function onPanEndWithInertia(context: ChartContext): void {
  const { viewport, interaction } = context

  function showStep(): void {
    if (!viewport.isInertiaActive()) viewport.finishPanning()
    interaction.showViewChange()
  }

  viewport.startInertia(() => {
    showStep()
    context.renderPipeline.drawDueFrame()
  })
  showStep()
  context.host.onPanEnd?.()
}
