/*
 * Keeps the one recorder of the page, connects it to the page's services, and hands its state to
 * screens through a hook. While the recorder reads, it counts both as busy work and as unsaved
 * content. Events from outside act on it directly: the user store's registration resets it, and a
 * cleared ledger starts it anew. The hook adds the one question that is due now, which is worked
 * out from the state and the ledger's holdings at each render.
 */
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { OWN_MARKET } from '#packages/core/markets/edition.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { followBusyWork } from '#services/BusyWorkRegistry.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import { registerUserStore } from '#state/persistence/userStores.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { holdingDayApi } from './holdingDayApi.ts'
import { holdingDayPending, type HoldingDayPrompt } from './holdingDayPending.ts'
import { HoldingDayRecorder, type RecordingState } from './HoldingDayRecorder.ts'
import { imageFileToSegments } from './imageSegments.ts'
import { joinNames } from './recordedRows.ts'

/** One recording serves every screen of the page. */
export const recorder = new HoldingDayRecorder({
  api: holdingDayApi,
  toSegments: imageFileToSegments,
  // Translated at each call, so the note follows the language in use at that moment.
  noteOf: (day) => t('holdingDay.ledgerNote', { day }),
  onImported({ failed }) {
    if (failed.length > 0) notify.warning(t('holdingDay.done.partial', { names: joinNames(t, failed) }))
  },
})

/** The pictures are in this page alone, whichever screen it shows. */
const reason = 'holding-screenshots'
/**
 * A function and not a text, so that nothing is translated while the module loads.
 */
const describe = () => t('holdingDay.recording.underWay')
followBusyWork(recorder.store, ({ reading }) => reading, { reason, describe })
// The store reports every change, so only a flip of `reading` may register or unregister.
recorder.store.subscribe(({ reading }, before) => {
  if (reading === before.reading) return
  if (!reading) return unsavedContentRegistry.unregister(reason)
  const description = describe()
  // Pictures that are still being read can't be saved, so saving has to fail with the description
  // as its message.
  const save = () => {
    throw new Error(description)
  }
  unsavedContentRegistry.register(reason, description, { save })
})

const { getState, getInitialState, subscribe } = recorder.store
registerUserStore({
  getState,
  getInitialState,
  subscribe,
  // The state passed in is ignored, since the recorder has to reset itself.
  setState: () => recorder.reset(),
  // Nothing of it is stored here.
  persist: { rehydrate: () => {} },
})

eventBus.on('review:holding-snapshot-changed', ({ reason }) => {
  if (reason === 'cleared') recorder.startAnew()
})

/** Follows the recording of a day for as long as the screen shows it. Only positions of the mainland can be read. */
export function useHoldingDayImport(enabled: boolean): RecordingState & { pending: HoldingDayPrompt | null } {
  const state = useStore(recorder.store)
  const holdings = useReviewWorkspaceStore((review) => review.holdings)
  // The names of positions arrive later in some languages.
  useInstrumentNames()
  // What `watch` returns ends the watching when `enabled` turns false or the screen goes.
  useEffect(() => (enabled ? recorder.watch() : undefined), [enabled])
  return { ...state, canRead: state.canRead && OWN_MARKET === 'CN', pending: pendingOf(state, holdings) }
}

function pendingOf(
  { day, unpriced, completeDay }: RecordingState,
  holdings: readonly Holding[],
): HoldingDayPrompt | null {
  // Prices come first and whatever the day's status, while the other questions need a draft.
  if (unpriced.length > 0) return { kind: 'price', items: unpriced }
  // The note about a cut list is dismissed for one day alone. If `completeDay` names another day,
  // the question comes up again.
  return day?.status === 'draft' ? holdingDayPending(day, completeDay === day.day, holdings) : null
}
