import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { drillErrorCode } from '#features/training/session/drillQueue.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

/** Counts what has changed in whom the user follows. `token` names who made the last change, and needs not hear of it. */
export const useFollowChanges = create<{ version: number; token: unknown }>(() => ({ version: 0, token: undefined }))

onStartFresh(() => useFollowChanges.setState({ version: 0, token: undefined }))

export function markFollowsChanged(token?: unknown): void {
  useFollowChanges.setState(({ version }) => ({ version: version + 1, token }))
}

export function tellFollowFailure(failure: unknown): void {
  const isOffline = drillErrorCode(failure) === 'network'
  queuedToast.error(t(isOffline ? 'drillUi.follow.failedOffline' : 'drillUi.follow.failed'))
}
