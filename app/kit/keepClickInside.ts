import type { MouseEvent } from 'react'

/**
 * Stops a click at an overlay's edge. React would otherwise bubble it from the portal to the component that rendered
 * it, such as the row that opened the overlay.
 */
export function keepClickInside(event: MouseEvent): void {
  event.stopPropagation()
}
