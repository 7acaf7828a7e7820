// The session of a detached chart window. It works for the user whom the main window has signed in, and holds no tokens:
// the desktop host adds one to those of its requests that need it. So it renews nothing, and no refusal ends it.
import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { findSessionHost } from '#services/auth/SessionHost.ts'
import { AUTH_STORAGE_KEY, readRecordedUser } from '#services/auth/storage/sessionRecord.ts'
import { leaveUnasked } from '#services/updates/unsavedContentRegistry.ts'
import { applySession } from './completeLogin.ts'

const log = createLogger('AuthStore')

/** Takes the recorded user as it is. When the record names another one or none, the page begins anew. */
export function followRecordedSession(): Release {
  const user = readRecordedUser()
  if (user) applySession({ user, token: null }, 'restore')
  useAuthStore.setState({ isHydrated: true, isRestoring: user !== null })
  if (user) void openRecordedWorkspace(user.id)
  return listen(window, 'storage', ({ key }: StorageEvent) => {
    const mayHaveChanged = key === AUTH_STORAGE_KEY || key === null
    if (mayHaveChanged && readRecordedUser()?.id !== user?.id) beginAnew()
  })
}

async function openRecordedWorkspace(userId: string): Promise<void> {
  try {
    await findSessionHost()?.enterUserNamespace(userId)
  } catch (failure) {
    log.warn('The workspace of the recorded user could not be opened:', messageOf(failure))
  }
  useAuthStore.setState({ isRestoring: false })
}

/** The address names what the user who leaves has been looking at. The host knows it for a window that goes on. */
function beginAnew(): void {
  leaveUnasked(() => location.replace('?mode=chart'))
}
