import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import type { Alert } from '#packages/core/alerts/Alert.ts'
import { keepForItsUser } from '#state/persistence/keepForItsUser.ts'
import type { AlertDraft, EditorRequest } from './alertDraft.ts'

interface AlertEditing {
  /** Null while the editor is closed. */
  request: EditorRequest | null
  /** The editor writes this with each change, and reads it only when it opens. */
  typed: { opened?: AlertDraft; draft?: AlertDraft }
}

export const useAlertEditing = create<AlertEditing>(() => ({ request: null, typed: {} }))
storeStartsFresh(useAlertEditing)

keepForItsUser<AlertEditing>({
  read: () => (useAlertEditing.getState().request ? useAlertEditing.getState() : null),
  show: (editing) => useAlertEditing.setState(editing ?? { request: null, typed: {} }),
})

export function editAlert(request: EditorRequest | null): void {
  useAlertEditing.setState({ request, typed: {} })
}

/**
 * A rule whose last day has passed can't be started. The editor then opens at that day, and this returns true: the caller
 * must not start the rule.
 */
export function askForLaterLastDay(alert: Alert): boolean {
  if (!hasEnded(alert)) return false
  editAlert({ alert })
  return true
}

export function hasEnded({ expiresAt = Infinity }: { expiresAt?: number | undefined }): boolean {
  return expiresAt <= Date.now()
}
