import type { Release } from '#packages/core/lifetime/Owner.ts'

// A chart takes its callbacks when it is built, and sources come and go after that.
let loadEarlier: (() => boolean) | undefined

export function answerHistoryRequests(load: () => boolean): Release {
  loadEarlier = load
  return () => {
    if (loadEarlier === load) loadEarlier = undefined
  }
}

/** False when the present source will not load now. */
export function requestHistory(): boolean {
  return loadEarlier?.() ?? false
}
