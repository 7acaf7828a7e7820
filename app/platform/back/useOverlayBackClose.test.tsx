import { startTransition } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { useOverlayBackClose } from './useOverlayBackClose.ts'

function Overlay() {
  useOverlayBackClose(true, () => {})
  return <dialog open />
}

test('an overlay has its history entry by the time it can be seen', async () => {
  const container = document.body.appendChild(document.createElement('div'))
  // Not the helper that other tests render with: it runs every effect before it hands the page over.
  const root = createRoot(container)
  onTestFinished(() => {
    root.unmount()
    container.remove()
  })
  const whenSeen = new Promise((resolve) => {
    const observer = new MutationObserver(() => {
      observer.disconnect()
      resolve(history.state)
    })
    observer.observe(container, { childList: true })
  })
  // Code that has just loaded is shown like this. After a click, React would run the effects at once.
  startTransition(() => root.render(<Overlay />))
  expect(await whenSeen).toEqual({ __ksOverlay: 'overlay-1' })
})
