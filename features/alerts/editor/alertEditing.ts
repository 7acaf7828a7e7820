import { create } from 'zustand'
import { keepForItsUser } from '#state/persistence/keepForItsUser.ts'
import type { AlertDraft, EditorRequest } from './alertDraft.ts'

interface AlertEditing {
  /** Null while the editor is closed. */
  request: EditorRequest | null
  /** The editor writes this with each change, and reads it only when it opens. */
  typed: { opened?: AlertDraft; draft?: AlertDraft }
}

export const useAlertEditing = create<AlertEditing>(() => ({ request: null, typed: {} }))

keepForItsUser<AlertEditing>({
  read: () => (useAlertEditing.getState().request ? useAlertEditing.getState() : null),
  show: (editing) => useAlertEditing.setState(editing ?? { request: null, typed: {} }),
})

export function editAlert(request: EditorRequest | null): void {
  useAlertEditing.setState({ request, typed: {} })
}
