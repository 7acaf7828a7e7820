import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import type { AuthUser } from './api/authReplies.ts'
import { amendRecordedSession } from './storage/sessionRecord.ts'

export interface AuthStore {
  user: AuthUser | null
  /** It can be null for a signed-in user, while the service has not been reached since the page started. */
  token: string | null
  isLoggedIn: boolean
  /** An account action is running. */
  isLoading: boolean
  /** A session is being restored, or its workspace is being opened. The page keeps its boot screen meanwhile. */
  isRestoring: boolean
  /** The stored record has been read. Until then the other fields say nothing. */
  isHydrated: boolean
}

export const SIGNED_OUT_STATE = { user: null, token: null, isLoggedIn: false, isLoading: false, isRestoring: false }

/** The page's session, as screens read it. They change it through the functions in `actions/`. */
export const useAuthStore = create<AuthStore>(() => ({ ...SIGNED_OUT_STATE, isHydrated: false }))

storeStartsFresh(useAuthStore)

/** Changes the profile, here and in other tabs. It does nothing when that user has left while the change was under way. */
export function updateUser(userId: string, changes: Partial<AuthUser>): void {
  const { user } = useAuthStore.getState()
  if (user?.id !== userId) return
  const changed = { ...user, ...changes }
  useAuthStore.setState({ user: changed })
  amendRecordedSession(userId, changed)
}
