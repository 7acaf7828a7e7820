/*
 * Carries the state of one `Dialog` to its backdrop, panel and other parts.
 */
import { createContext, use, type MouseEvent } from 'react'

interface DialogState {
  id: string
  titleId: string
  descriptionId: string
  isOpeningClick: (click: MouseEvent) => boolean
  /**
   * Above 0 while the dialog is shown, and kept during the exit.
   */
  order: number
  /** Closed, but still on the screen while it fades. */
  isClosing: boolean
  /**
   * Returns what `onOpenChange` returned, so a promise reaches whoever asked to close.
   */
  close: () => unknown
}

export const DialogContext = createContext<DialogState | null>(null)

export function useDialog(): DialogState {
  const dialog = use(DialogContext)
  if (!dialog) throw new Error('The parts of a dialog belong inside <Dialog>')
  return dialog
}
