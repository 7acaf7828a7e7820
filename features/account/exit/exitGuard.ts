import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { subscribeAuthIdentityChange } from '#services/auth/credentials.ts'

export type ExitIntent = 'logout' | 'window-close' | 'reload'
export type ExitChoice = 'cancel' | 'discard' | 'save'

interface ExitGuardState {
  isOpen: boolean
  intent: ExitIntent
  /** Names what is unsaved. */
  unsaved: readonly string[]
  /** Closes the dialog, and answers whoever opened it. */
  close: (choice: ExitChoice) => void
}

const CLOSED: ExitGuardState = { isOpen: false, intent: 'logout', unsaved: [], close: () => {} }

/** The question about unsaved work, which `ExitGuardDialog` shows. */
export const useExitGuardStore = create(() => CLOSED)

onStartFresh(cancelExitGuard)

/** A question that is still open counts as cancelled, also when the account changes: the work was not the next one's. */
export function openExitGuard(intent: ExitIntent, unsaved: readonly string[] = []): Promise<ExitChoice> {
  cancelExitGuard()
  return new Promise((resolve) => {
    const stopFollowing = subscribeAuthIdentityChange(cancelExitGuard)
    const close = (choice: ExitChoice) => {
      stopFollowing()
      // The dialog still says what it was about while it fades.
      useExitGuardStore.setState({ isOpen: false, close: CLOSED.close })
      resolve(choice)
    }
    useExitGuardStore.setState({ isOpen: true, intent, unsaved, close })
  })
}

function cancelExitGuard(): void {
  useExitGuardStore.getState().close('cancel')
}
