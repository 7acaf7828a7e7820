import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'

const WHEEL_SHARE = 0.8

/**
 * Makes a toolbar that runs short of room drop its labels, and then scroll sideways, also by a plain wheel. Whether the
 * labels fit depends on language and content, so it is measured again whenever size or texts change.
 */
export function fitToolbar(bar: HTMLElement): Release {
  const overflows = () => bar.scrollWidth > bar.clientWidth

  function fit(): void {
    bar.removeAttribute('data-compact')
    bar.toggleAttribute('data-compact', overflows())
    revealFocused()
  }

  function revealFocused(): void {
    const focused = document.activeElement
    if (focused && bar.contains(focused) && overflows()) focused.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }

  function scrollByWheel(event: WheelEvent): void {
    // A sideways swipe scrolls the bar by itself.
    if (Math.abs(event.deltaX) >= Math.abs(event.deltaY) || !overflows()) return
    event.preventDefault()
    bar.scrollLeft += event.deltaY * WHEEL_SHARE
  }

  const sizes = new ResizeObserver(fit)
  const texts = new MutationObserver(fit)
  sizes.observe(bar)
  texts.observe(bar, { subtree: true, childList: true, characterData: true })
  return releaseAll(
    () => sizes.disconnect(),
    () => texts.disconnect(),
    listen(document.fonts, 'loadingdone', fit),
    listen(bar, 'focusin', revealFocused),
    listen(bar, 'wheel', scrollByWheel, { passive: false }),
  )
}
