/** The interface zoom scales the root: measured boxes are this many times the lengths that a style must give. */
export function readZoomFactor(): number {
  const root = document.documentElement
  const factor = Number.parseFloat(getComputedStyle(root).zoom || root.style.zoom)
  return Number.isFinite(factor) && factor > 0 ? factor : 1
}

/** A measured length for a style. The style follows later changes of the zoom by itself. */
export function measuredLength(px: number): string {
  return `calc(${px}px / var(--ks-ui-zoom, 1))`
}
