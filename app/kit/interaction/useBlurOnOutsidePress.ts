import { useEffect, useRef, type RefObject } from 'react'
import { listen } from '#packages/core/lifetime/listen.ts'

/**
 * For a field that commits when it is left. A press elsewhere may remove the field before the browser moves the focus,
 * as one on another chart does, and a removed field gets no blur event. This takes the focus away first.
 */
export function useBlurOnOutsidePress(isEnabled = true): RefObject<HTMLInputElement | null> {
  const fieldRef = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (!isEnabled) return undefined
    const leave = ({ target }: PointerEvent) => target === fieldRef.current || fieldRef.current?.blur()
    return listen(document, 'pointerdown', leave, { capture: true })
  }, [isEnabled])
  return fieldRef
}
