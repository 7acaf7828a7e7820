import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import type { Point } from '#packages/core/math/Point.ts'
import type { Pointer } from './Pointer.ts'

export interface WindowPosition {
  clientX: number
  clientY: number
}

/** The canvas on the screen: its box, and the quarter turn by which it is shown. */
interface Placement {
  rect: DOMRect
  cos: number
  sin: number
}

const FORCED_LANDSCAPE = '[data-forced-landscape="true"]'

/**
 * Converts window coordinates to canvas coordinates, allowing for the page's zoom and the rotation of forced landscape.
 * It measures the page on the first use after `forget`, so a gesture measures only once.
 */
export class CanvasCoords extends Owner {
  /** The last measurement, with the chart's size at that time. */
  private placement: (Placement & { width: number; height: number }) | undefined

  constructor(private readonly context: ChartContext) {
    super()
    // The listener uses the capture phase, because an ancestor's scroll event does not bubble.
    this.own(listen(window, 'scroll', () => this.forget(), { capture: true, passive: true }))
  }

  forget(): void {
    this.placement = undefined
  }

  getCanvasCoords({ clientX, clientY }: WindowPosition): Point {
    const { width, height } = this.context.viewport.getConfig()
    if (this.placement?.width !== width || this.placement.height !== height)
      this.placement = { ...measure(this.context.canvas), width, height }
    const { rect, cos, sin } = this.placement
    const [shownWidth, shownHeight] = sin === 0 ? [rect.width, rect.height] : [rect.height, rect.width]
    const dx = clientX - (rect.left + rect.width / 2)
    const dy = clientY - (rect.top + rect.height / 2)
    return {
      x: width / 2 + (dx * cos + dy * sin) * (shownWidth > 0 ? width / shownWidth : 1),
      y: height / 2 + (dy * cos - dx * sin) * (shownHeight > 0 ? height / shownHeight : 1),
    }
  }

  pointerOf(event: MouseEvent): Pointer {
    const { x, y } = this.getCanvasCoords(event)
    return { x, y, command: event.ctrlKey || event.metaKey, shift: event.shiftKey, alt: event.altKey }
  }
}

function measure(canvas: HTMLElement): Placement {
  const turned = canvas.closest(FORCED_LANDSCAPE)
  const matrix = turned && new DOMMatrixReadOnly(getComputedStyle(turned).transform)
  const angle = matrix ? Math.atan2(matrix.b, matrix.a) : 0
  return { rect: canvas.getBoundingClientRect(), cos: Math.round(Math.cos(angle)), sin: Math.round(Math.sin(angle)) }
}
