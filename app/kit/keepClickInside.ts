import type { MouseEvent } from 'react'

/** For overlays. React hands a portal's click on to whatever rendered it, such as the row that opens it. */
export function keepClickInside(event: MouseEvent): void {
  event.stopPropagation()
}
