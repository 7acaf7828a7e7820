import { create } from 'zustand'

export type ExitIntent = 'logout' | 'window-close'
export type ExitChoice = 'cancel' | 'discard' | 'save'

interface ExitGuardState {
  isOpen: boolean
  intent: ExitIntent
  /** Closes the dialog and answers whoever opened it. */
  close: (choice: ExitChoice) => void
}

export const useExitGuardStore = create<ExitGuardState>(() => ({ isOpen: false, intent: 'logout', close() {} }))

/** Asks what is to become of unsaved work. A question that is still open counts as canceled. */
export function openExitGuard(intent: ExitIntent): Promise<ExitChoice> {
  useExitGuardStore.getState().close('cancel')
  return new Promise((resolve) => {
    const close = (choice: ExitChoice) => {
      useExitGuardStore.setState({ isOpen: false })
      resolve(choice)
    }
    useExitGuardStore.setState({ isOpen: true, intent, close })
  })
}
