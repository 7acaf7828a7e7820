import type { Release } from '#packages/core/lifetime/Owner.ts'
import { findTabStops } from './tabStops.ts'

/** A reference for a region that may scroll. While it holds a long text and no control, it is a tab stop itself. */
export function letKeysScroll(region: HTMLElement | null): Release | undefined {
  if (!region || region.hasAttribute('tabindex')) return undefined
  const sizes = new ResizeObserver(() => {
    if (region.scrollHeight > region.clientHeight && findTabStops(region).length === 0) region.tabIndex = 0
    else region.removeAttribute('tabindex')
  })
  sizes.observe(region)
  return () => {
    sizes.disconnect()
    region.removeAttribute('tabindex')
  }
}
