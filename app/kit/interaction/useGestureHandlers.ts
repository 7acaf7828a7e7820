import type { FocusEvent, KeyboardEvent } from 'react'

/**
 * Returns handlers for a form's element, which call `begin` before each press on a control, by pointer or key. All that
 * follows until the next press is one gesture, such as the drag of a slider or the choice in a colour picker.
 */
export function useGestureHandlers(begin: () => void) {
  return {
    onPointerDownCapture: begin,
    // A press focuses its control only after a held stepper has made its first step.
    onFocusCapture: ({ target }: FocusEvent) => target.matches(':focus-visible') && begin(),
    onKeyDownCapture: ({ key }: KeyboardEvent) => (key === 'Enter' || key === ' ') && begin(),
  }
}
