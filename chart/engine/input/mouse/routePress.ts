import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { pressDrawings } from '#chart/engine/input/drawings/pressDrawings.ts'
import type { Gesture } from '#chart/engine/input/gestures/Gesture.ts'
import { PanelReorderDrag, SubPanelResizeController } from '#chart/engine/input/gestures/panelGestures.ts'
import { dragView, TIME_AXIS_DRAG_HEIGHT, zoneAt } from '#chart/engine/input/gestures/viewGestures.ts'
import type { Pointer } from '#chart/engine/input/pointer/Pointer.ts'
import { pressLegend } from '#chart/engine/input/targets/legend.ts'
import { handleAnnotationClick, handleBarMarkClick, isOnClosableHighlight } from '#chart/engine/input/targets/marks.ts'
import { activateSubPanelButton, findDivider, findPanelByHandle } from '#chart/engine/input/targets/panels.ts'

interface PressTarget {
  /**
   * Returns the drag that begins, or true for a press that is over at once. Anything else leaves it to the next
   * target.
   */
  press(context: ChartContext, pointer: Pointer): Gesture | boolean | undefined
  /** Marks a control, on which two quick presses count as two presses and not as a double click on the chart. */
  isControl?: true
}

/** The targets of a press, topmost first. A press that none of them takes moves the view. */
const PRESS_TARGETS: readonly PressTarget[] = [
  { press: (context, pointer) => context.rangeSelect.press(pointer), isControl: true },
  { press: pressLegend, isControl: true },
  { press: handleBarMarkClick, isControl: true },
  { press: pressHighlightName, isControl: true },
  { press: activateSubPanelButton, isControl: true },
  { press: pressDivider, isControl: true },
  { press: pressPanelHandle },
  { press: pressDrawings },
  { press: handleAnnotationClick, isControl: true },
]

export function routePress(context: ChartContext, pointer: Pointer): { gesture?: Gesture; isControl?: true } {
  for (const target of PRESS_TARGETS) {
    const taken = target.press(context, pointer)
    if (taken) return { gesture: taken === true ? undefined : taken, isControl: target.isControl }
  }
  const zone = zoneAt(context.viewport.getConfig(), pointer, TIME_AXIS_DRAG_HEIGHT)
  return { gesture: dragView(context, zone, pointer, { vertical: true }) }
}

function pressHighlightName(context: ChartContext, pointer: Pointer): boolean {
  const isHit = isOnClosableHighlight(context, pointer)
  if (isHit) context.host.onHighlightClose?.()
  return isHit
}

function pressDivider(context: ChartContext, pointer: Pointer): Gesture | undefined {
  const divider = findDivider(context, pointer)
  return divider && new SubPanelResizeController(context, divider, pointer)
}

function pressPanelHandle(context: ChartContext, pointer: Pointer): Gesture | undefined {
  const panel = findPanelByHandle(context, pointer)
  return panel && new PanelReorderDrag(context, panel, pointer)
}
