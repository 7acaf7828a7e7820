import { startTransition, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { onTestFinished } from 'vitest'

/**
 * Shows the content as React shows code that has just loaded, and returns what `look` finds at the first moment in which
 * somebody could see it. Effects that are no layout effects run later than that. The helper that other tests render with
 * runs every effect before it hands the page over.
 */
export async function whenSeen<Found>(content: ReactNode, look: () => Found): Promise<Found> {
  const container = document.body.appendChild(document.createElement('div'))
  const root = createRoot(container)
  onTestFinished(() => {
    root.unmount()
    container.remove()
  })
  return new Promise((resolve) => {
    const observer = new MutationObserver(() => {
      observer.disconnect()
      resolve(look())
    })
    observer.observe(container, { childList: true })
    startTransition(() => root.render(content))
  })
}
