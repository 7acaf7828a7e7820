/*
 * Mounts small toolbars in a browser page and checks how fitToolbar reacts to their width, to
 * focus and to the wheel. Each test hands the returned release to onTestFinished, so observers and
 * listeners end with the test.
 */
import { expect, onTestFinished, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { fitToolbar } from './fitToolbar.ts'

/** Three buttons need 300 px with their labels, and 90 px without. */
const STYLE = `
  section { display: flex; overflow: auto }
  button { flex: none; width: 100px }
  [data-compact] button { width: 30px }`

test('a toolbar short of room drops its labels, then scrolls to the focused button, and takes them back', async () => {
  const { container } = await render(
    <section>
      <style>{STYLE}</style>
      <button>1</button>
      <button>2</button>
      <button>3</button>
    </section>,
  )
  const bar = container.querySelector('section')!
  onTestFinished(fitToolbar(bar))
  bar.querySelector<HTMLElement>('button:last-child')!.focus()
  // At 200 px the labels (300) overflow but the compact row (90) fits, so nothing scrolls. At 50
  // px the focused last button is reached at 90 - 50 = 40.
  for (const { width, ...expected } of [
    { width: 200, isCompact: true, scrollLeft: 0 },
    { width: 50, isCompact: true, scrollLeft: 40 },
    { width: 300, isCompact: false, scrollLeft: 0 },
  ]) {
    bar.style.width = `${width}px`
    // Observers run after layout, not within the style change, so the result has to be polled.
    await expect
      .poll(() => ({ isCompact: bar.hasAttribute('data-compact'), scrollLeft: bar.scrollLeft }))
      .toEqual(expected)
  }
})

test('a toolbar that scrolls turns the wheel sideways, and leaves a sideways swipe to the browser', async () => {
  const { container } = await render(
    <section style={{ width: 50 }}>
      <style>{STYLE}</style>
      <button>1</button>
      <button>2</button>
    </section>,
  )
  const bar = container.querySelector('section')!
  onTestFinished(fitToolbar(bar))
  // dispatchEvent returns false once a listener has called preventDefault, which works on
  // cancelable events only.
  const isTaken = (deltas: WheelEventInit) =>
    !bar.dispatchEvent(new WheelEvent('wheel', { cancelable: true, ...deltas }))
  await expect.poll(() => bar.hasAttribute('data-compact')).toBe(true)
  expect({ wheel: isTaken({ deltaY: 10 }), swipe: isTaken({ deltaX: 30, deltaY: 2 }) }).toEqual({
    wheel: true,
    swipe: false,
  })
})
