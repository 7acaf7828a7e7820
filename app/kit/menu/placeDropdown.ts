import { flip, offset, shift, size, type Middleware, type Placement } from '@floating-ui/react-dom'
import type { CSSProperties } from 'react'

const FALLBACK_PLACEMENTS: Placement[] = ['bottom-end', 'bottom-start', 'top-end', 'top-start']
/** A submenu first tries the other side of its item. */
const MIRRORED: Partial<Record<Placement, Placement[]>> = {
  'right-start': ['right-end', 'left-start', 'left-end'],
  'left-start': ['left-end', 'right-start', 'right-end'],
}
const LOWEST_MAX_HEIGHT_PX = 120
const LOWEST_MAX_WIDTH_PX = 160

export interface DropdownPlacement {
  placement?: Placement
  offsetPx?: number
  crossOffsetPx?: number
  /** Kept free at the window's edges. */
  paddingPx?: number
  flipEnabled?: boolean
  /** Limits the surface's size to the room in the window. */
  matchViewportWidth?: boolean
  /** Wins over what is computed. */
  style?: CSSProperties
}

export function placeDropdown({
  placement = 'bottom-start',
  offsetPx = 4,
  crossOffsetPx = 0,
  paddingPx: padding = 8,
  flipEnabled = true,
  matchViewportWidth = true,
  style = {},
}: DropdownPlacement): { placement: Placement; middleware: (Middleware | false)[] } {
  return {
    placement,
    middleware: [
      offset({ mainAxis: offsetPx, crossAxis: crossOffsetPx }),
      flipEnabled && flip({ padding, fallbackPlacements: [...(MIRRORED[placement] ?? []), ...FALLBACK_PLACEMENTS] }),
      shift({ padding }),
      matchViewportWidth &&
        size({
          padding,
          apply({ elements, availableWidth, availableHeight }) {
            if (style.maxHeight === undefined) limitHeight(elements.floating, availableHeight)
            if (style.maxWidth === undefined) limitWidth(elements.floating, availableWidth)
          },
        }),
    ],
  }
}

function limitHeight(surface: HTMLElement, roomPx: number): void {
  surface.style.maxHeight = `${Math.max(LOWEST_MAX_HEIGHT_PX, roomPx)}px`
}

function limitWidth(surface: HTMLElement, roomPx: number): void {
  // The size is measured without the limit. With it, the surface would seem to fit, lose the limit again, and flicker.
  surface.style.maxWidth = ''
  if (surface.offsetWidth > roomPx) surface.style.maxWidth = `${Math.max(LOWEST_MAX_WIDTH_PX, roomPx)}px`
}
