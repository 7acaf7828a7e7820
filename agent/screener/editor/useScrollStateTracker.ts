import { listen } from '#packages/core/lifetime/listen.ts'

/** A list at its end may be off by a fraction of a pixel, under a zoom. */
const END_TOLERANCE_PX = 1

/** Gives a scrolling list the attribute `data-more` while something lies below what it shows. */
export function useScrollStateTracker() {
  return trackScrollState
}

function trackScrollState(container: HTMLElement | null) {
  if (!container) return undefined
  /** What was scrolled last, since the container or a list inside it may be the one that scrolls. */
  let scrolled: HTMLElement | undefined
  let frame = 0
  const evaluate = () => {
    const hasMore = scrolled ? !isAtEnd(scrolled) : container.scrollHeight > container.clientHeight + END_TOLERANCE_PX
    container.toggleAttribute('data-more', hasMore)
  }
  const schedule = () => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(evaluate)
  }
  const observer = new ResizeObserver(() => {
    scrolled = undefined
    schedule()
  })
  const release = listen(
    container,
    'scroll',
    ({ target }: Event) => {
      if (target instanceof HTMLElement) scrolled = target
      schedule()
    },
    { capture: true, passive: true },
  )
  evaluate()
  observer.observe(container)
  return () => {
    release()
    observer.disconnect()
    cancelAnimationFrame(frame)
  }
}

function isAtEnd({ scrollTop, clientHeight, scrollHeight }: HTMLElement): boolean {
  return scrollTop + clientHeight >= scrollHeight - END_TOLERANCE_PX
}
