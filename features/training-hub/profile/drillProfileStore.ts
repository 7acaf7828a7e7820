import { useEffect } from 'react'
import { create } from 'zustand'
import { drillApi } from '#features/training/session/drillApi.ts'
import { invalidateDrillCache } from '#features/training/session/drillFetch.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { DrillProfile, DrillProfileChanges } from '#packages/core/training/drillProfile.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'

interface DrillProfileState {
  /** How the user is known among those who train. */
  profile: DrillProfile | null
  status: 'idle' | 'loading' | 'ready' | 'error'
}

const UNREAD: DrillProfileState = { profile: null, status: 'idle' }
const log = createLogger('drillProfile')
const returnRetry = new ReturnRetry(() => void loadDrillProfile({ force: true }))

export const useDrillProfileStore = create<DrillProfileState>(() => UNREAD)

onStartFresh(forget)
useAuthStore.subscribe(({ user }, before) => user?.id !== before.user?.id && forget())

function forget(): void {
  returnRetry.reset()
  useDrillProfileStore.setState(UNREAD)
}

/** Whose profile is on its way. */
let loadingFor: string | null = null

/** With `force` also when it has been read. The known one shows meanwhile, and after a failure. */
export async function loadDrillProfile({ force = false } = {}): Promise<void> {
  const { status, profile: known } = useDrillProfileStore.getState()
  const userId = currentUserId()
  if (!userId || loadingFor === userId || (status === 'ready' && !force)) return
  loadingFor = userId
  if (!known) useDrillProfileStore.setState({ status: 'loading' })
  const answer: Partial<DrillProfileState> = await drillApi.profile().then(
    (profile) => {
      returnRetry.reset()
      return { profile, status: 'ready' }
    },
    (failure: unknown) => {
      log.warn('The profile could not be read.', failure)
      returnRetry.after(failure)
      return known ? {} : { status: 'error' }
    },
  )
  if (loadingFor === userId) loadingFor = null
  if (currentUserId() !== userId) return
  // What was saved here meanwhile is newer than what was read.
  const { profile: present } = useDrillProfileStore.getState()
  if (!present || present === known) useDrillProfileStore.setState(answer)
}

/** A board says which name it has for the user. Another one than is known here was chosen on another device. */
export function followBoardName(name: string | null): void {
  const { profile } = useDrillProfileStore.getState()
  if (profile && (profile.boardName ?? null) !== name) void loadDrillProfile({ force: true })
}

/** Rejects with the service's failure, and changes nothing then. */
export async function updateDrillProfile(changes: DrillProfileChanges): Promise<void> {
  const userId = currentUserId()
  const profile = await drillApi.updateProfile(changes)
  if (currentUserId() !== userId) return
  // The user's places depend on the name and on whether they take part, and whoever hears of the change reads them anew.
  invalidateDrillCache()
  useDrillProfileStore.setState({ profile, status: 'ready' })
}

/** Reads the profile when a screen first needs it. */
export function useDrillProfile(enabled = true): DrillProfileState {
  useEffect(() => {
    if (enabled) void loadDrillProfile()
  }, [enabled])
  return useDrillProfileStore()
}

/** Another one with every change of what others see of the user. Null while the profile isn't known. */
export function useOwnProfileVersion(): string | null {
  const profile = useDrillProfileStore((state) => state.profile)
  const avatar = useAuthStore((state) => state.user?.avatar)
  return profile && JSON.stringify([profile, avatar])
}
