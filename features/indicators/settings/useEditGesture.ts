import { useRef } from 'react'
import { useGestureHandlers } from '#app/kit/interaction/useGestureHandlers.ts'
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
    handlers: useGestureHandlers(begin),
  }
}
