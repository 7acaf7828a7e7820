import { importWithTexts } from '#app/i18n/i18n.ts'
import { afterFirstBars } from '#chart/host/firstBars.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { readStoredJson } from '#state/persistence/storedJson.ts'
import { OWED_KEY } from '#state/review/storage/reviewKeys.ts'

/**
 * Tells the service what a review still owes it, also when nobody opens the review again. A trade that was recorded
 * offline would wait for days. The review's code loads only when there is something to tell.
 */
export function startReviewSync(): Release {
  const send = async () => {
    await afterFirstBars()
    if (!isSignedIn() || readStoredJson(OWED_KEY) !== true) return
    const { useReviewWorkspaceStore } = await importWithTexts(() => import('#state/review/useReviewWorkspaceStore.ts'))
    await useReviewWorkspaceStore.getState().hydrateFromCloud()
  }
  return releaseAll(
    eventBus.on('auth:user-stores-ready', () => void send()),
    eventBus.on('operations:connected', () => void send()),
    listen(window, 'online', () => void send()),
    listen(document, 'visibilitychange', () => document.hidden || void send()),
  )
}
