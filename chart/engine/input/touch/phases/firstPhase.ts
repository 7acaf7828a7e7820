/*
 * Chooses the phase for a lone finger by trying targets in a fixed order: range selection,
 * sub-panel button, divider, drawing, and last the plain chart. The first match wins, and the
 * later targets are not tried.
 */
import { touchDrawings } from '#chart/engine/input/drawings/pressDrawings.ts'
import { SubPanelResizeController } from '#chart/engine/input/gestures/SubPanelResizeController.ts'
import { DIVIDER_TOUCH_SLOP, findDivider, hitSubPanelButton } from '#chart/engine/input/targets/panels.ts'
import type { Finger, TouchMachine, TouchPhase } from '#chart/engine/input/touch/TouchPhase.ts'
import { Dragging } from './Dragging.ts'
import { Pressing } from './Pressing.ts'

/** What a single finger begins, by what it lands on. */
export function firstPhase(machine: TouchMachine, finger: Finger): TouchPhase {
  const { context } = machine
  const selection = context.rangeSelect.press(finger)
  if (selection) return new Dragging(machine, selection, 'selection')
  if (hitSubPanelButton(context, finger)) return new Pressing(machine, finger, 'button')
  const divider = findDivider(context, finger, DIVIDER_TOUCH_SLOP)
  // A divider within reach shadows a drawing under it, because `touchDrawings` runs only when
  // `findDivider` returns nothing.
  const edit = divider ? new SubPanelResizeController(context, divider, finger) : touchDrawings(context, finger)
  return edit ? new Dragging(machine, edit, 'edit') : new Pressing(machine, finger, 'chart')
}
