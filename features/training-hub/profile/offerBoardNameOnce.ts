import { deviceStore } from '#app/platform/browserStores.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { promptBoardName } from './boardNamePrompt.ts'

const KEY_PREFIX = 'kestrune:drill:name-autoprompt:v1:'

/**
 * Asks for a board name after the user's first ranked result, and never again by itself. Returns whether a name was
 * saved.
 */
export async function offerBoardNameOnce(): Promise<boolean> {
  const key = KEY_PREFIX + (currentUserId() ?? 'guest')
  if (deviceStore.get(key) !== null || !deviceStore.set(key, '1')) return false
  return promptBoardName()
}
