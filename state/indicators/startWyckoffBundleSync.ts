/*
 * Watches the workspace's indicator list and, when the Wyckoff analysis appears or disappears,
 * adds, adopts or removes its companions outside the undo history. A changed list is normalized
 * first; storing a corrected one calls the listener again, and that nested call compares the
 * visibility. The running sync is kept in a module variable, so a second start returns the first
 * one's release.
 */
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { withoutHistory } from '#state/workspace/appHistory.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { normalizeIndicatorList, WYCKOFF_COMPANION_TYPES } from '#state/workspace/charts/indicatorLists.ts'
import { persistAppStoreKey } from '#state/workspace/persistAppStoreKey.ts'

const BUNDLE = 'WYCKOFF'

let stopRunning: Release | undefined

onStartFresh(() => stopRunning?.())

/** Keeps the companion indicators on the chart while the Wyckoff analysis shows. Only one sync runs at a time. */
export function startWyckoffBundleSync(store = useAppStore): Release {
  if (stopRunning) return stopRunning

  /** Returns whether the list had to be changed. */
  function normalize(): boolean {
    const before = store.getState().indicators
    const indicators = normalizeIndicatorList(before)
    // The check relies on getting the same array back when nothing needs correcting. A new array
    // each time would make `setState` call the listener without end.
    if (indicators === before) return false
    store.setState({ indicators })
    queueMicrotask(() => persistAppStoreKey('indicators', store.getState().indicators))
    return true
  }

  normalize()
  // An analysis that already shows at the start is only noted, so starting the sync doesn't add a
  // companion that the user has closed.
  let wasVisible = isShown(store.getState().indicators, BUNDLE)
  const unsubscribe = store.subscribe((state, previous) => {
    if (state.indicators === previous.indicators || normalize()) return
    const isVisible = isShown(store.getState().indicators, BUNDLE)
    if (isVisible === wasVisible) return
    // Must be set before the companions change: each of their changes calls this listener again,
    // and an old value would start the work over.
    wasVisible = isVisible
    // The companions belong to the step that showed or hid the analysis: undoing it restores the whole list.
    withoutHistory(() => (isVisible ? showCompanions : removeCompanions)(store.getState()))
  })

  const stop = () => {
    unsubscribe()
    // An old release that is called again must not clear the slot of a newer sync.
    if (stopRunning === stop) stopRunning = undefined
  }
  return (stopRunning = stop)
}

function showCompanions({ indicators, addIndicator, updateIndicator }: AppState): void {
  for (const type of WYCKOFF_COMPANION_TYPES) {
    // One that the user already shows isn't marked, so `removeCompanions` will leave it.
    if (isShown(indicators, type)) continue
    if (indicators.some((other) => other.type === type)) updateIndicator(type, { visible: true, bundledBy: BUNDLE })
    else addIndicator(createIndicatorInstance(type, { bundledBy: BUNDLE }))
  }
}

function removeCompanions({ indicators, removeIndicator }: AppState): void {
  for (const type of WYCKOFF_COMPANION_TYPES) {
    if (indicators.some((other) => other.type === type && other.bundledBy === BUNDLE)) removeIndicator(type)
  }
}

/**
 * A missing `visible` counts as shown.
 */
function isShown(indicators: readonly IndicatorConfig[], type: string): boolean {
  return indicators.some((indicator) => indicator.type === type && indicator.visible !== false)
}
