/*
 * Checks how the keyboard keeps its place: in a list that is one tab stop, and after the focused
 * control has gone. `News` supplies the list, `Passing` a control that its own press takes away.
 * `keepKeyboardPlace` has to start before the control is focused, since it learns from `focusin`
 * what to observe.
 */
import { useState, type ReactNode } from 'react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { asOneStop } from './asOneStop.ts'
import { keepKeyboardPlace } from './keepKeyboardPlace.ts'

/**
 * Without `exact`, "a" would also match "ask a" and "after".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Made once out here, so that React gets the same ref callback at every render and doesn't detach
 * and attach it each time.
 */
const rowsAsOneStop = asOneStop('li')

/** Another file's page may have the window's focus meanwhile. */
beforeEach(() => {
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  onTestFinished(() => focus.mockRestore())
})

function News({ names }: { names: string[] }) {
  return (
    <>
      <button>before</button>
      <ul ref={rowsAsOneStop}>
        <li>heading</li>
        {names.map((name) => (
          <li key={name}>
            <button>{name}</button>
            <button>ask {name}</button>
          </li>
        ))}
      </ul>
      <button>after</button>
    </>
  )
}

// The first Tab reaches "before", the second "a", as the heading holds no control. In the last
// case the keys go on to "b", "ask b" and "after", and Shift+Tab comes back to "ask b", since row
// b is now the list's stop.
test.each([
  { keys: '{Tab}{Tab}', focus: 'a' },
  { keys: '{Tab}{Tab}{Tab}{Tab}', focus: 'after' },
  { keys: '{Tab}{Tab}{Tab}{ArrowDown}', focus: 'ask b' },
  { keys: '{Tab}{Tab}{End}{ArrowDown}{Tab}{Tab}', focus: 'after' },
  { keys: '{Tab}{Tab}{End}{Home}', focus: 'a' },
  { keys: '{Tab}{Tab}{ArrowDown}{Tab}{Tab}{Shift>}{Tab}{/Shift}', focus: 'ask b' },
])('in a list that is one stop, $keys lead to "$focus"', async ({ keys, focus }) => {
  await render(<News names={['a', 'b', 'c']} />)
  await userEvent.keyboard(keys)
  await expect.element(button(focus)).toHaveFocus()
})

test('the arrow keys stay with the chart after a click on the row to which a key has led', async () => {
  await render(<News names={['a', 'b', 'c']} />)
  await userEvent.keyboard('{Tab}{Tab}')
  // The focus stays on "a", but the newest input is now a click, so ArrowDown must not go on to
  // row b.
  await button('a').click()
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(button('a')).toHaveFocus()
})

test('when the row with the focus goes, the next one has it, or else the one before', async () => {
  onTestFinished(keepKeyboardPlace(() => {}))
  const { rerender } = await render(<News names={['a', 'b', 'c']} />)
  await userEvent.keyboard('{Tab}{Tab}{ArrowDown}')
  // The place is behind row a, and the first control after that is "c".
  await rerender(<News names={['a', 'c']} />)
  await expect.element(button('c')).toHaveFocus()
  // Nothing follows row a now, so its own first control is taken.
  await rerender(<News names={['a']} />)
  await expect.element(button('a')).toHaveFocus()
})

/** A button that a press takes away, in one way or another. */
function Passing({ children }: { children: (isDone: boolean, finish: () => void) => ReactNode }) {
  const [isDone, setDone] = useState(false)
  return children(isDone, () => setDone(true))
}

test.each<{ name: string; children: (isDone: boolean, finish: () => void) => ReactNode; focus: string }>([
  {
    name: 'is disabled',
    children: (isDone, finish) => (
      <div>
        <button disabled={isDone} onClick={finish}>
          press
        </button>
        <button>next</button>
      </div>
    ),
    focus: 'next',
  },
  {
    name: 'lies in a panel that gives way to another',
    // The place is behind "first". By the time it is looked up, two frames later, the new panel
    // stands there, so "new" comes before "last".
    children: (isDone, finish) => (
      <div>
        <button>first</button>
        {isDone ? (
          <div key="b">
            <button>new</button>
          </div>
        ) : (
          <div key="a">
            <button onClick={finish}>press</button>
          </div>
        )}
        <button>last</button>
      </div>
    ),
    focus: 'new',
  },
  {
    name: 'is the last one',
    children: (isDone, finish) => (
      <div>
        <button>first</button>
        <p hidden={isDone}>
          <button onClick={finish}>press</button>
        </p>
      </div>
    ),
    focus: 'first',
  },
  {
    name: 'is the only one',
    children: (isDone, finish) => (isDone ? null : <button onClick={finish}>press</button>),
    focus: 'home',
  },
  {
    name: 'lies over a chart',
    // "legend" is left beside it, but the search ends at the stage of a chart, so `goHome` is
    // called.
    children: (isDone, finish) => (
      <div role="application">
        <div>
          <button>legend</button>
          {!isDone && <button onClick={finish}>press</button>}
        </div>
      </div>
    ),
    focus: 'home',
  },
])('the keyboard keeps its place when the control $name', async ({ children, focus }) => {
  // Lies directly in the body, where the search outwards ends, so only `goHome` can focus it.
  const home = document.body.appendChild(document.createElement('button'))
  home.textContent = 'home'
  onTestFinished(() => home.remove())
  onTestFinished(keepKeyboardPlace(() => home.focus()))
  await render(<Passing>{children}</Passing>)
  button('press').element().focus()
  // Pressed by key, since the place is recovered only while a key is the newest input.
  await userEvent.keyboard('{Enter}')
  await expect.element(button(focus)).toHaveFocus()
})

test('nothing takes the focus after a text that was sent with the keyboard of a touch screen', async () => {
  const touch = vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList)
  onTestFinished(() => touch.mockRestore())
  onTestFinished(keepKeyboardPlace(() => {}))
  await render(
    <Passing>
      {(isDone, finish) => (
        <>
          <div inert={isDone}>
            <input aria-label="question" onKeyDown={finish} />
          </div>
          <button>next</button>
        </>
      )}
    </Passing>,
  )
  page.getByRole('textbox').element().focus()
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => document.activeElement).toBe(document.body)
  // Recovery waits two frames, so after four it would have reached "next".
  for (let frame = 0; frame < 4; frame++) await new Promise(requestAnimationFrame)
  expect(document.activeElement).toBe(document.body)
})
