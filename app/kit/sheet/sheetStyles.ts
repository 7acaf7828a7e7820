import type { CSSProperties } from 'react'

const Z_PER_DEPTH = 20
const VISIBLE_HEIGHT = 'var(--m-vh, 100dvh)'
/** On its side a phone is so low that a fraction of it leaves no room between a sheet's head and its foot. */
const MIN_LIMIT_PX = 360

export interface SheetGeometry {
  /** A number is a fraction of the visible height, a text a style's height. */
  height?: number | string
  /** A fraction of the visible height. */
  maxHeight?: number
  /** Overrides the z-index, for a sheet that must cover dialogs or system overlays. */
  layerZIndex?: number | string
}

export function sheetStyles(
  { height = 'auto', maxHeight, layerZIndex }: SheetGeometry,
  depth: number,
): { backdrop: CSSProperties; sheet: CSSProperties } {
  const layers = sheetLayers(layerZIndex, depth)
  return {
    backdrop: { zIndex: layers?.backdrop },
    sheet: {
      zIndex: layers?.sheet,
      height: typeof height === 'number' ? share(height) : height === 'auto' ? undefined : height,
      maxHeight:
        maxHeight === undefined
          ? undefined
          : `min(calc(${VISIBLE_HEIGHT} - 12px), max(${MIN_LIMIT_PX}px, ${share(maxHeight)}))`,
    },
  }
}

function sheetLayers(layerZIndex: SheetGeometry['layerZIndex'], depth: number) {
  if (layerZIndex !== undefined) return { backdrop: layerZIndex, sheet: `calc(${layerZIndex} + 10)` }
  if (depth === 0) return undefined
  const rise = depth * Z_PER_DEPTH
  return { backdrop: `calc(var(--m-z-backdrop, 200) + ${rise})`, sheet: `calc(var(--m-z-sheet, 210) + ${rise})` }
}

function share(fraction: number): string {
  return `calc(${VISIBLE_HEIGHT} * ${fraction})`
}
