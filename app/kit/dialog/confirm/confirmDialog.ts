import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { DIALOG_EXIT_MS } from '#app/kit/dialog/Dialog.tsx'
import { currentUserId, subscribeAuthIdentityChange } from '#services/auth/credentials.ts'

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
  /** The empty text removes the button, and makes a notice of the question. */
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
storeStartsFresh(useConfirmStore)

let questionCount = 0

/**
 * True if the user confirms. A second question waits until the first is answered.
 *
 * The answer is only worth something for the account that was asked. When it signs out, or another tab signs somebody
 * else in, an open question counts as declined. A notice stays, since nothing is done with its answer.
 */
export function confirmDialog(options: ConfirmDialogOptions): Promise<boolean> {
  return new Promise((resolve) => {
    const userId = currentUserId()
    const stopFollowing = subscribeAuthIdentityChange(() => {
      if (currentUserId() !== userId && options.cancelText !== '') withdraw(question)
    })
    const question: Question = {
      id: ++questionCount,
      options,
      resolve(isConfirmed) {
        stopFollowing()
        resolve(isConfirmed)
      },
    }
    useConfirmStore.setState(({ questions }) => ({ questions: [...questions, question] }))
  })
}

export function answerConfirmation(isConfirmed: boolean): void {
  const { questions, isAnswered } = useConfirmStore.getState()
  const [question] = questions
  if (!question || isAnswered) return
  useConfirmStore.setState({ isAnswered: true })
  question.resolve(isConfirmed)
  setTimeout(() => showQuestionAfter(question), DIALOG_EXIT_MS)
}

function withdraw(question: Question): void {
  if (useConfirmStore.getState().questions[0] === question) return answerConfirmation(false)
  useConfirmStore.setState(({ questions }) => ({ questions: questions.filter((waiting) => waiting !== question) }))
  question.resolve(false)
}

function showQuestionAfter(answered: Question): void {
  useConfirmStore.setState(({ questions, isAnswered }) =>
    questions[0] === answered ? { questions: questions.slice(1), isAnswered: false } : { questions, isAnswered },
  )
}
