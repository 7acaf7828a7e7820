import type { Release } from '#packages/core/lifetime/Owner.ts'
import { findTabStops } from './tabStops.ts'

/**
 * A ref callback for a scrollable region. While the region overflows and holds no control, it becomes a tab stop, so
 * that the keyboard can scroll it.
 */
export function letKeysScroll(region: HTMLElement | null): Release | undefined {
  if (!region || region.hasAttribute('tabindex')) return undefined
  const sizes = new ResizeObserver(() => {
    const overflows = region.scrollHeight > region.clientHeight || region.scrollWidth > region.clientWidth
    if (overflows && findTabStops(region).length === 0) region.tabIndex = 0
    else region.removeAttribute('tabindex')
  })
  // A region of a fixed size doesn't change with what comes into it or goes. Observing it anew has it looked at again.
  const observeAll = () => {
    sizes.disconnect()
    for (const part of [region, ...region.children]) sizes.observe(part)
  }
  const content = new MutationObserver(observeAll)
  observeAll()
  content.observe(region, { childList: true })
  return () => {
    content.disconnect()
    sizes.disconnect()
    region.removeAttribute('tabindex')
  }
}
