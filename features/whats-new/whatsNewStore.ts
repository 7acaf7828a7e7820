import { useEffect } from 'react'
import { create } from 'zustand'
import { openWhenCalm } from '#app/kit/dialog/openWhenCalm.ts'
import { useIsAccountLoaded } from '#features/first-steps/firstSteps.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

/** The id of the last release in `releases.ts`. It stands here so that the notes load only when they are shown. */
export const NEWEST_RELEASE_ID = '2026-12-28'

const READ_STATE_KEY = 'whats-new'
/** Longer than the delay of the first steps, which a newcomer needs more. */
const AUTO_OPEN_DELAY_MS = 2000

interface WhatsNewState {
  isOpen: boolean
  shownThisSession: boolean
  show: () => void
  close: () => void
}

export const useWhatsNewStore = create<WhatsNewState>((set) => ({
  isOpen: false,
  shownThisSession: false,
  show() {
    writeStoredJson(READ_STATE_KEY, { ...readWhatsNewState(), lastSeenRelease: NEWEST_RELEASE_ID })
    set({ isOpen: true, shownThisSession: true })
  },
  close: () => set({ isOpen: false }),
}))

storeStartsFresh(useWhatsNewStore)

export function readWhatsNewState(): { readKeys: unknown[]; lastSeenRelease: unknown } {
  const { readKeys, lastSeenRelease } = fieldsOf(readStoredJson(READ_STATE_KEY))
  return { readKeys: listOf(readKeys), lastSeenRelease }
}

export function markWhatsNewRead(key: string): void {
  const state = readWhatsNewState()
  if (!state.readKeys.includes(key)) writeStoredJson(READ_STATE_KEY, { ...state, readKeys: [...state.readKeys, key] })
}

/** Shows the newest release once to a user whose account is older than it. */
export function useWhatsNewAutoOpen(): void {
  const isAccountLoaded = useIsAccountLoaded()
  const createdAt = useAuthStore((state) => state.user?.createdAt ?? 0)
  const { shownThisSession, show } = useWhatsNewStore()
  useEffect(() => {
    const releasedAt = Date.parse(NEWEST_RELEASE_ID)
    const isNews = createdAt < releasedAt && releasedAt <= Date.now()
    if (!isAccountLoaded || shownThisSession || !isNews) return undefined
    return readWhatsNewState().lastSeenRelease === NEWEST_RELEASE_ID
      ? undefined
      : openWhenCalm(show, AUTO_OPEN_DELAY_MS)
  }, [isAccountLoaded, createdAt, shownThisSession, show])
}
