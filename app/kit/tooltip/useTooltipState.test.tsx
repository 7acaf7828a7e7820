/*
 * Checks that a tooltip follows the newest mouse event when a delay runs out between that event
 * and its render. Each case starts a timer, sends events and runs the timer before rendering
 * again. The cases share one tooltip, so each begins in the state that the last one left.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Tooltip } from './Tooltip.tsx'

test('the mouse has the last word, even if a timer runs out before its move is rendered', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const example = (
    <Tooltip content="About a">
      <button>a</button>
    </Tooltip>
  )
  const { rerender } = await render(example)
  const send = (type: 'mouseover' | 'mouseout') =>
    page
      .getByRole('button')
      .element()
      .dispatchEvent(new MouseEvent(type, { bubbles: true }))
  // A timer starts in an effect, so one pending timer shows that the phase before it has been
  // rendered.
  const timerStarts = () => expect.poll(() => vi.getTimerCount()).toBe(1)
  /** Rendering anew also renders every change that still waits. */
  const look = async () => {
    await rerender(example)
    return page.getByRole('tooltip').query()?.getAttribute('data-state')
  }

  send('mouseover')
  await timerStarts()
  send('mouseout')
  vi.runAllTimers()
  expect(await look(), 'left as it opens').toBeUndefined()

  send('mouseover')
  await timerStarts()
  vi.runAllTimers()
  send('mouseover')
  expect(await look(), 'entered anew as it opens').toBe('open')

  send('mouseout')
  await timerStarts()
  send('mouseover')
  vi.runAllTimers()
  expect(await look(), 'entered anew as it vanishes').toBe('open')

  send('mouseout')
  await timerStarts()
  send('mouseover')
  vi.runAllTimers()
  send('mouseout')
  // This render starts the closing timer, which the next line runs out.
  await look()
  vi.runAllTimers()
  expect(await look(), 'crossed as it vanishes').toBeUndefined()
})
