/*
 * Offers the review window's state as the pair that `useSyncExternalStore` takes: a function that
 * reads it now, and one that subscribes to changes and returns the release.
 */
import type { Release } from '#packages/core/lifetime/Owner.ts'

const REVIEW_WINDOW = ':scope > #review-floating-window'

export function isReviewWindowShown(): boolean {
  return document.body.querySelector(`${REVIEW_WINDOW}:not([hidden])`) !== null
}

/** Calls back when the floating review window may have been opened, minimised or closed. */
export function watchReviewWindow(onChange: () => void): Release {
  const observer = new MutationObserver(() => {
    observe()
    onChange()
  })
  // Runs again after each change, since a window that opens later is a new element to observe. For
  // a node already observed it only replaces the options.
  function observe(): void {
    observer.observe(document.body, { childList: true })
    const reviewWindow = document.body.querySelector(REVIEW_WINDOW)
    if (reviewWindow) observer.observe(reviewWindow, { attributeFilter: ['hidden'] })
  }
  observe()
  return () => observer.disconnect()
}
