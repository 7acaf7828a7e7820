import { create } from 'zustand'
import { DIALOG_EXIT_MS } from '#app/kit/dialog/Dialog.tsx'

export interface ConfirmSummaryRow {
  label: string
  value: string
  change?: { tone: 'up' | 'down' | 'flat'; text: string }
  outcome?: string
}

export interface ConfirmDialogOptions {
  title?: string
  message: string
  detail?: string
  summary?: ConfirmSummaryRow[]
  confirmText?: string
  /** The empty text removes the button. */
  cancelText?: string
  variant?: 'danger' | 'warning' | 'info' | 'logout' | 'default'
  initialFocus?: 'confirm' | 'cancel'
}

interface Question {
  id: number
  options: ConfirmDialogOptions
  resolve(isConfirmed: boolean): void
}

/** The first question is the one on the screen. Once answered it stays until its dialog has faded. */
export const useConfirmStore = create(() => ({ questions: [] as Question[], isAnswered: false }))

let questionCount = 0

/** True if the user confirms. A second question waits until the first is answered. */
export function confirmDialog(options: ConfirmDialogOptions): Promise<boolean> {
  return new Promise((resolve) => {
    const question = { id: ++questionCount, options, resolve }
    useConfirmStore.setState(({ questions }) => ({ questions: [...questions, question] }))
  })
}

export function answerConfirmation(isConfirmed: boolean): void {
  const { questions, isAnswered } = useConfirmStore.getState()
  if (!questions[0] || isAnswered) return
  useConfirmStore.setState({ isAnswered: true })
  questions[0].resolve(isConfirmed)
  setTimeout(showNextQuestion, DIALOG_EXIT_MS)
}

function showNextQuestion(): void {
  useConfirmStore.setState(({ questions }) => ({ questions: questions.slice(1), isAnswered: false }))
}
