import { deviceStore } from '#app/platform/browserStores.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'

/** Stands for a user's id while nobody is signed in. */
export const GUEST = 'guest'

/** The name of the entry that holds somebody's rounds. */
export function archiveKeyOf(owner: string): string {
  return `kestrune:training-archive:v1:${owner}`
}

/**
 * What a guest has played goes to the account with which they sign in, or the next user would get it. The archive's code
 * loads only when there is something to hand over.
 */
export function startGuestRoundsHandOver(): Release {
  return eventBus.on('auth:user-stores-ready', async () => {
    if (!isSignedIn() || deviceStore.get(archiveKeyOf(GUEST)) === null) return
    const { handOverGuestRounds } = await import('./trainingArchiveStore.ts')
    handOverGuestRounds()
  })
}
