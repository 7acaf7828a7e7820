/*
 * Turns a click, a tap or Enter on the chart into the choice of one bar. A press is remembered
 * when it begins, forgotten when it travels too far or is cancelled, and turned into an index when
 * it ends; Enter takes the index of the crosshair instead. A cut does not remove the listeners,
 * which stay until the returned release is called.
 */
import type { ChartController } from '#chart/engine/ChartController.ts'
import { endHover } from '#chart/engine/input/mouse/hover.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'

/** CSS px. A press that travels further pans the chart. */
const CLICK_SLOP_PX = 5

/**
 * Calls `onCut` with the index of a bar that is clicked or tapped, or on which Enter finds the crosshair. Drags and several
 * fingers are left to the chart.
 */
export function armScissors(controller: ChartController, onCut: (index: number) => void): Release {
  const { container } = controller.getCanvasElements()
  let press: PointerEvent | undefined
  const onPress = (event: PointerEvent) => {
    // A second finger is not primary, so its press sets this back to undefined and neither finger
    // cuts.
    press = event.isPrimary && event.button === 0 && barUnder(controller, event) !== undefined ? event : undefined
  }
  const onMove = ({ clientX, clientY }: PointerEvent) => {
    if (press && Math.hypot(clientX - press.clientX, clientY - press.clientY) > CLICK_SLOP_PX) press = undefined
  }
  const onRelease = (event: PointerEvent) => {
    // The release may lie further off than the last move, so the distance is checked once more. 3
    // px across and 4 down make exactly 5, still a click; 4 and 4 make about 5.7, a drag.
    onMove(event)
    const index = press && barUnder(controller, event)
    press = undefined
    if (index !== undefined) onCut(index)
  }
  const onKey = (event: KeyboardEvent) => {
    const context = controller.getContext()
    const index = context.mousePosition?.index ?? -1
    // Enter counts only with the focus on the chart's own element, so it still presses a focused
    // button.
    const isMeant = event.key === 'Enter' && event.target === container.parentElement && !event.defaultPrevented
    if (!isMeant || index < 0 || index >= context.viewport.getAllCandles().length) return
    event.preventDefault()
    // The index has been read above, so the crosshair can go before the cut changes the bars.
    endHover(context)
    onCut(index)
  }
  // Capture hears a press before the elements inside the container do. Moves are heard on the
  // document, so a drag that leaves the container is noticed as well.
  return releaseAll(
    listen(document, 'keydown', onKey),
    listen(container, 'pointerdown', onPress, { capture: true }),
    listen(container, 'pointerup', onRelease, { capture: true }),
    listen(container, 'pointercancel', () => (press = undefined), { capture: true }),
    listen(document, 'pointermove', onMove),
  )
}

function barUnder(controller: ChartController, { clientX, clientY }: PointerEvent): number | undefined {
  const viewport = controller.getViewport()
  const { width, height, padding } = viewport.getConfig()
  const box = controller.getCanvasElements().main.getBoundingClientRect()
  // Client px become the viewport's units: with a width of 800 shown in a box of 400, a point 100
  // px from the left is at 200.
  const x = ((clientX - box.left) * width) / box.width
  const y = ((clientY - box.top) * height) / box.height
  const isInPlot = x >= padding.left && x <= width - padding.right && y >= padding.top && y <= height - padding.bottom
  return isInPlot ? controller.barAt(x) : undefined
}
