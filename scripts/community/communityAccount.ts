// What the community answers depends on who asks. Nothing of one account may be shown to, or installed for, the next.
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'

let accountChanges = 0
onAccountChange(() => accountChanges++)

export function onAccountChange(listener: () => void): Release {
  return useAuthStore.subscribe((state, before) => state.user?.id !== before.user?.id && listener())
}

/** Call it before a request. The function it returns tells whether the same account is still signed in. */
export function watchAccount(): () => boolean {
  const changesAtStart = accountChanges
  return () => changesAtStart === accountChanges
}
