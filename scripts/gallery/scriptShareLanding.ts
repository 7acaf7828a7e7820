// What becomes of a link to a community script. The page's first script holds this file, so it imports no scripts.
import { useEffect } from 'react'
import { create } from 'zustand'
import { requestLogin } from '#features/account/requestLogin.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { paramsToReturnWith } from '#services/auth/leftAddress.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'

const ADDRESS_KEY = 'script'

interface ScriptShare {
  id: string
}

const useLanding = create(() => ({ pending: null as ScriptShare | null, isAllowed: false }))
storeStartsFresh(useLanding)

/** Takes the link's script out of the page's address, so that a reload does not open it again. */
export function readScriptShareLink(): void {
  const address = new URL(location.href)
  const id = address.searchParams.get(ADDRESS_KEY)
  if (!id) return
  setPendingScriptShare({ id })
  address.searchParams.delete(ADDRESS_KEY)
  history.replaceState(history.state, '', address)
}

/** The script library calls this when it starts. Until then a link waits, so that the first chart comes first. */
export function allowScriptShareLanding(): void {
  useLanding.setState({ isAllowed: true })
}

export function useDesktopScriptShareLanding(): void {
  const isAllowed = useLanding((state) => state.isAllowed)
  const isLoggedIn = useAuthStore((state) => state.isLoggedIn)
  const isSettled = useAuthStore((state) => state.isHydrated && !state.isRestoring)
  useEffect(() => {
    if (isAllowed && isSettled) applyPendingDesktopScriptShare(isLoggedIn)
  }, [isAllowed, isSettled, isLoggedIn])
}

/** Signed out, the link stays pending and the sign-in opens. */
function applyPendingDesktopScriptShare(isSignedIn: boolean): void {
  const { pending } = useLanding.getState()
  if (!pending) return
  if (!isSignedIn) return requestLogin('account', { thenBack: true })
  setPendingScriptShare(null)
  eventBus.emit('open-script-gallery', { initialTab: 'community', scriptId: pending.id })
}

function setPendingScriptShare(pending: ScriptShare | null): void {
  useLanding.setState({ pending })
  if (pending) paramsToReturnWith.set(ADDRESS_KEY, pending.id)
  else paramsToReturnWith.delete(ADDRESS_KEY)
}
