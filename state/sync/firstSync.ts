// Whether a list that the service fills has been filled on this device before. Until then an empty one says nothing
// about what its user has.
import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { onUserNamespaceChange } from '#state/persistence/PersistenceManager.ts'
import { readStoredJson, useStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

type FilledList = 'alerts' | 'scripts' | 'holdings'

const keyOf = (list: FilledList) => `filled-before/${list}`
const isTrue = (stored: unknown) => stored === true

/** The lists whose last try has failed. */
const useFailures = create<Partial<Record<FilledList, boolean>>>(() => ({}))
const forget = () => useFailures.setState({}, true)
onUserNamespaceChange(forget)
onStartFresh(forget)

/** Tells how a sync of the signed-in user's list has ended, or that it begins anew because the user has asked for it. */
export function noteFirstSync(list: FilledList, outcome: 'filled' | 'failed' | 'begun'): void {
  if (isTrue(readStoredJson(keyOf(list)))) return
  if (outcome === 'filled') writeStoredJson(keyOf(list), true)
  useFailures.setState({ [list]: outcome === 'failed' })
}

/** Only a "filled" list may say that there is nothing. A visitor's always is. */
export function useFirstSync(list: FilledList): 'waiting' | 'failed' | 'filled' {
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const isFilled = useStoredJson(keyOf(list), isTrue)
  const hasFailed = useFailures((failures) => failures[list] === true)
  if (!isSignedIn || isFilled) return 'filled'
  return hasFailed ? 'failed' : 'waiting'
}
