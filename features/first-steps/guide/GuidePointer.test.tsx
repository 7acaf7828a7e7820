/*
 * Checks in a real browser that the pointer hides while its control is covered.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { GuidePointer } from './GuidePointer.tsx'

test('the pointer goes while a window lies over its control, and comes back', async () => {
  const screen = (isCovered: boolean) => (
    <>
      <button data-guide-target="indicators-btn">Indicators</button>
      {isCovered && <div style={{ position: 'fixed', inset: 0 }} />}
      <GuidePointer target="indicators-btn" label="Start here" />
    </>
  )
  const { rerender } = await render(screen(false))
  const label = page.getByText('Start here')
  await expect.element(label).toBeVisible()
  // Nothing tells the pointer about the cover. It finds out at its next timed measurement, so the
  // assertion below has to retry until the label is gone.
  await rerender(screen(true))
  await expect.element(label).not.toBeInTheDocument()
  await rerender(screen(false))
  await expect.element(label).toBeVisible()
})
