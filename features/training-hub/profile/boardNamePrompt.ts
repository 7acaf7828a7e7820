import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'

interface BoardNamePrompt {
  /** Ends the dialog, and says whether a name was saved. Null while nobody asks. */
  close: ((isNamed: boolean) => void) | null
}

export const useBoardNamePrompt = create<BoardNamePrompt>(() => ({ close: null }))

let answer: Promise<boolean>

onStartFresh(cancel)
// The name would go to another account.
useAuthStore.subscribe(({ user }, before) => user?.id !== before.user?.id && cancel())

/** Asks for the name under which others see the user. All who ask while the dialog is open get its one answer. */
export function promptBoardName(): Promise<boolean> {
  if (useBoardNamePrompt.getState().close) return answer
  answer = new Promise((resolve) => {
    const close = (isNamed: boolean) => {
      useBoardNamePrompt.setState({ close: null })
      resolve(isNamed)
    }
    useBoardNamePrompt.setState({ close })
  })
  return answer
}

function cancel(): void {
  useBoardNamePrompt.getState().close?.(false)
}
