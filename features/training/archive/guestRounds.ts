import { deviceStore } from '#app/platform/browserStores.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { TrainingArchiveRecord } from './trainingArchiveStore.ts'

/** Stands for a user's id while nobody is signed in. */
export const GUEST = 'guest'

/** The name of the entry that holds somebody's rounds. */
export function archiveKeyOf(owner: string): string {
  return `kestrune:training-archive:v1:${owner}`
}

/** By their owner, the rounds that the browser has refused to store. They last as long as the page. */
export const unstoredRounds = new Map<string, readonly TrainingArchiveRecord[]>()

/**
 * What a guest has played goes to the account with which they sign in, or the next user would get it. The archive's code
 * loads only when there is something to hand over.
 */
export function startGuestRoundsHandOver(): Release {
  return eventBus.on('auth:user-stores-ready', async () => {
    const hasRounds = unstoredRounds.has(GUEST) || deviceStore.get(archiveKeyOf(GUEST)) !== null
    if (!isSignedIn() || !hasRounds) return
    const { handOverGuestRounds } = await import('./trainingArchiveStore.ts')
    handOverGuestRounds()
  })
}
