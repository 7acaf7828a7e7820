import { useLayoutEffect, useRef, type RefObject } from 'react'

/**
 * Brings a list to its top when the rows of another question appear, such as those of the next page. `question` is what
 * the shown rows answer. The reference is for the element that scrolls, or for any within it.
 */
export function useBeginAtTop<Target extends HTMLElement>(question: unknown): RefObject<Target | null> {
  const list = useRef<Target>(null)
  const shown = useRef(question)
  useLayoutEffect(() => {
    if (question === shown.current) return
    shown.current = question
    scrollerOf(list.current)?.scrollTo({ top: 0 })
  }, [question])
  return list
}

function scrollerOf(element: HTMLElement | null): HTMLElement | null {
  if (!element || /auto|scroll/.test(getComputedStyle(element).overflowY)) return element
  return scrollerOf(element.parentElement)
}
