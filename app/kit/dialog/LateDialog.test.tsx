/*
 * Checks that a dialog whose code fails to load shows its alert outside the toolbar that opened
 * it, and that Escape removes it.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { LateDialog } from './LateDialog.tsx'

test("a bar's dialog whose code cannot be loaded says so in its own place, and closes like one", async () => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  // Each attempt is rejected, and `retries: 0` lets the first failure count.
  const loader = () => Promise.reject<{ Content: () => string }>(new Error('offline'))
  const Lazy = lazyWithRetry(loader, 'Content', 'Content', { retries: 0 })
  function Bar() {
    const [isOpen, setOpen] = useState(true)
    return (
      <div role="toolbar" style={{ height: 24 }}>
        {isOpen && (
          <LateDialog screen={Lazy} onClose={() => setOpen(false)}>
            <Lazy />
          </LateDialog>
        )}
      </div>
    )
  }
  await render(<Bar />)
  const message = page.getByRole('alert')
  await expect.element(message).toBeVisible()
  // An empty toolbar proves that the message went through the portal and not into the bar of 24
  // px.
  expect(page.getByRole('toolbar').element()).toBeEmptyDOMElement()
  // No dialog has loaded that could answer Escape, so the slot's own listener must do it.
  await userEvent.keyboard('{Escape}')
  await expect.element(message).not.toBeInTheDocument()
})
