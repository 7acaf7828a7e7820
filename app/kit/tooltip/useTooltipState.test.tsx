import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Tooltip } from './Tooltip.tsx'

test('the mouse may enter anew at the very moment at which it opens', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  await render(
    <Tooltip content="About a">
      <button>a</button>
    </Tooltip>,
  )
  const enter = () =>
    page
      .getByRole('button')
      .element()
      .dispatchEvent(new MouseEvent('mouseover', { bubbles: true }))
  enter()
  await expect.poll(() => vi.getTimerCount()).toBe(1)
  vi.runAllTimers()
  enter()
  await expect.element(page.getByRole('tooltip')).toBeVisible()
})
