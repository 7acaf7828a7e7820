import type { Release } from '#packages/core/lifetime/Owner.ts'

/** Keeps the element's height, and the margin around it, in a variable of the page, for what has to leave it room. */
export function tellHeight(element: HTMLElement, variable: `--${string}`, marginPx = 0): Release {
  const { style } = document.documentElement
  const observer = new ResizeObserver(() => style.setProperty(variable, `${element.offsetHeight + marginPx}px`))
  observer.observe(element)
  return () => {
    observer.disconnect()
    style.removeProperty(variable)
  }
}
