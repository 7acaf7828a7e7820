import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Tooltip } from './Tooltip.tsx'

test('the mouse may enter anew at the very moment at which it opens', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const frame = () => new Promise(requestAnimationFrame)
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
  await frame()
  await frame()
  vi.runAllTimers()
  enter()
  await frame()
  await frame()
  expect(page.getByRole('tooltip').query()).not.toBeNull()
})
