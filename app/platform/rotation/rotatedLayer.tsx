import { createContext, Fragment, use, type ComponentType, type ReactNode } from 'react'
import type { Release } from '#packages/core/lifetime/Owner.ts'

/** What overlays need to know when the phone shell forces landscape by turning the page a quarter turn. */
interface RotatedLayer {
  /** Nothing while the page is not turned. */
  getElement(): HTMLElement | null
  isUprightMode(): boolean
  Upright: ComponentType<{ children: ReactNode }>
}

const NOT_ROTATED: RotatedLayer = { getElement: () => null, isUprightMode: () => false, Upright: Fragment }
let layer = NOT_ROTATED

/** The shell provides its turned element to everything inside it. */
export const LandscapeLayerContext = createContext<HTMLElement | null>(null)

export function provideRotatedLayer(provided: RotatedLayer): Release {
  layer = provided
  return () => void (layer = NOT_ROTATED)
}

export function useLandscapeLayer(): HTMLElement | null {
  return use(LandscapeLayerContext)
}

export function getLandscapeLayerElement(): HTMLElement | null {
  return layer.getElement()
}

export function isUprightOverlayMode(): boolean {
  return layer.isUprightMode()
}

export function UprightLayer({ children }: { children: ReactNode }) {
  return <layer.Upright>{children}</layer.Upright>
}
