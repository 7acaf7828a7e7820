import type { Bounds, Display } from './Shell.ts'

/** How far below its top edge a window must still be on a display, or nobody could take hold of it. */
const GRIP_DEPTH_PX = 40

/** Whether the middle of the window's title bar is on a display. The rest may hang over an edge. */
export function isBoundsVisible({ x, y, width, height }: Bounds, displays: readonly Display[]): boolean {
  const gripX = x + width / 2
  const gripY = y + Math.min(height / 2, GRIP_DEPTH_PX)
  return displays.some(
    ({ workArea }) =>
      gripX >= workArea.x &&
      gripX < workArea.x + workArea.width &&
      gripY >= workArea.y &&
      gripY < workArea.y + workArea.height,
  )
}
