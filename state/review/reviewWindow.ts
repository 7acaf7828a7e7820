import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

/** A copy of the review store's `isOpen`. The workbench needs it before anything has loaded that store. */
const useIsOpen = create(() => false)
onStartFresh(() => showReviewWindow(false))

export const useIsReviewOpen = (): boolean => useIsOpen()
export const isReviewOpen = (): boolean => useIsOpen.getState()

export function showReviewWindow(isOpen: boolean): void {
  if (useIsOpen.getState() !== isOpen) useIsOpen.setState(isOpen, true)
}
