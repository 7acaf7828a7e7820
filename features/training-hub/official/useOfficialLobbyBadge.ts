import { useEffect } from 'react'
import { create } from 'zustand'
import { importUntilLoaded } from '#app/platform/importWithRecovery.ts'
import { afterFirstBars } from '#chart/host/firstBars.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'

/** What the training button says of the day's question. The page's start imports this file, so it loads no other. */
interface OfficialBadge {
  text: string
  tip: string
}

export const useOfficialLobbyBadge = create<{ badge: OfficialBadge | null }>(() => ({ badge: null }))

storeStartsFresh(useOfficialLobbyBadge)

/** Keeps the badge true while somebody is signed in. The first chart does not wait for it. */
export function useOfficialBadgeDuty(): void {
  useEffect(() => {
    const duty = new Owner()
    void afterFirstBars()
      .then(() => importUntilLoaded(() => import('./officialLobbyBadge.ts')))
      .then(({ startOfficialBadge }) => duty.isDisposed || duty.own(startOfficialBadge()))
    return () => duty.dispose()
  }, [])
}
