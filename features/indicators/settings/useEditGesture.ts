import { useRef, type FocusEvent, type KeyboardEvent } from 'react'
import { withinGesture } from '#state/workspace/appHistory.ts'

/**
 * Makes each press inside a form one undo step, however many edits it causes, as the drag of a slider does. The form's
 * element takes `handlers`, and every edit runs within `edit`.
 */
export function useEditGesture() {
  const gesture = useRef({})
  const begin = () => void (gesture.current = {})
  return {
    begin,
    edit: (work: () => void) => withinGesture(gesture.current, work),
    handlers: {
      onPointerDownCapture: begin,
      // A press focuses its control only after a held stepper has made its first step.
      onFocusCapture: ({ target }: FocusEvent) => target.matches(':focus-visible') && begin(),
      onKeyDownCapture: ({ key }: KeyboardEvent) => (key === 'Enter' || key === ' ') && begin(),
    },
  }
}
