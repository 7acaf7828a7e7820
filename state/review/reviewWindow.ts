import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

const CLOSED = { isOpen: false, isMinimized: false }

/** A copy of the same fields of the review's store. The workbench needs them before anything has loaded that store. */
const useReviewWindow = create(() => CLOSED)
onStartFresh(() => noteReviewWindow(CLOSED))

/** Also true while the window is minimized. */
export const useIsReviewOpen = (): boolean => useReviewWindow(({ isOpen }) => isOpen)
export const useIsReviewShown = (): boolean => useReviewWindow(isShown)
export const isReviewShown = (): boolean => isShown(useReviewWindow.getState())

export function noteReviewWindow({ isOpen, isMinimized }: typeof CLOSED): void {
  const known = useReviewWindow.getState()
  if (known.isOpen !== isOpen || known.isMinimized !== isMinimized) useReviewWindow.setState({ isOpen, isMinimized })
}

function isShown({ isOpen, isMinimized }: typeof CLOSED): boolean {
  return isOpen && !isMinimized
}
