/*
 * Runs the interaction helpers in a real browser page, where focus, key events and pointer events
 * behave as they do for users. The pure functions are checked through tables of input and result.
 * Hooks are driven through a small rendered list or through `renderHook`, with the events sent by
 * `userEvent` or built by hand where a special state is needed. Tests that change something
 * global, such as timers or the click listener, hand its undoing to `onTestFinished`, so that it
 * also runs after a failure.
 */
import { createRef, useState } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { render, renderHook } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { firstGrapheme } from './firstGrapheme.ts'
import { typeInField } from './keyEvents.ts'
import { keepDoubleClicks } from './keepDoubleClicks.ts'
import { nextNavIndex } from './nextNavIndex.ts'
import { useKeyboardNav, type KeyboardNavOptions } from './useKeyboardNav.ts'
import { usePointerDrag } from './usePointerDrag.ts'
import { useResendCountdown } from './useResendCountdown.ts'

/**
 * The input has no key handler of its own. Its key events bubble to the container, which is how a
 * search box inside the list drives the rows.
 */
function List(options: KeyboardNavOptions<'option'>) {
  const list = useKeyboardNav(options)
  return (
    <div {...list.getContainerProps()}>
      <input />
      {Array.from({ length: options.itemCount }, (_, index) => (
        <div key={index} {...list.getItemProps(index)}>
          {index}
        </div>
      ))}
    </div>
  )
}

// An index of -1 stands before the first item: down gives 0, and up wraps to 2, the last of three.
// Without `loop` a key at the end returns the index it already had, not undefined, so the caller
// still counts it as handled.
test.each([
  { index: -1, key: 'ArrowDown', next: 0 },
  { index: -1, key: 'ArrowUp', next: 2 },
  { index: 2, key: 'ArrowDown', next: 0 },
  { index: 2, key: 'ArrowDown', loop: false, next: 2 },
  { index: -1, key: 'ArrowUp', loop: false, next: 0 },
  { index: 0, key: 'End', next: 2 },
  { index: 0, key: 'ArrowRight', next: undefined },
  { index: 0, key: 'ArrowRight', orientation: 'horizontal' as const, next: 1 },
])('$key from $index of three (loop $loop, $orientation) gives $next', ({ index, key, next, ...options }) => {
  // `options` holds just what the row sets besides the key, the index and the result, so a row
  // without `loop` or `orientation` tests the defaults.
  expect(nextNavIndex(index, 3, key, options)).toBe(next)
})

test('in a list’s search box a space is typed and Enter selects, unless it ends a composition', async () => {
  // `followMouse` is off so that a pointer resting over a row cannot change the active index,
  // which has to stay 1.
  const onSelect = vi.fn()
  await render(<List itemCount={3} initialIndex={1} followMouse={false} onSelect={onSelect} />)
  const box = page.getByRole('textbox')
  await userEvent.type(box, 'a b')
  // Built by hand to set `isComposing`. It has to bubble, because the handler sits on the
  // container and not on the box.
  box.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true }))
  await userEvent.keyboard('{Enter}')
  await expect.element(box).toHaveValue('a b')
  // One call in total shows that neither the space nor the composing Enter selected anything.
  expect(onSelect.mock.calls).toEqual([[1]])
})

test('a letter goes to the search field from a row, but not from a select or a menu', async () => {
  const field = createRef<HTMLInputElement>()
  await render(
    <div onKeyDown={(event) => typeInField(event, field.current)}>
      <input ref={field} aria-label="search" />
      <button>row</button>
      <select aria-label="order" />
      <div role="menu">
        <button>item</button>
      </div>
    </div>,
  )
  // Each call focuses its own element first, so the search field, focused by an earlier call, does
  // not distort the next result. The plain `button` selector finds the row, as it comes before the
  // menu's item in the document.
  const focusAfterKey = async (selector: string) => {
    document.querySelector<HTMLElement>(selector)!.focus()
    await userEvent.keyboard('a')
    return document.activeElement === field.current
  }
  expect({
    row: await focusAfterKey('button'),
    select: await focusAfterKey('select'),
    item: await focusAfterKey('[role="menu"] button'),
  }).toEqual({ row: true, select: false, item: false })
})

test('a list has one tab stop, which follows the keys and a list that shrinks', async () => {
  const { rerender, container } = await render(<List itemCount={5} followMouse={false} />)
  // The container has a tabindex of -1 and the input has no such attribute, so this finds rows
  // only.
  const stops = () => [...container.querySelectorAll('[tabindex="0"]')].map((stop) => stop.textContent)
  expect(stops()).toEqual(['0'])
  // No row is active yet, so up wraps from -1 to 4, and the focus leaves the box for that row.
  await userEvent.type(page.getByRole('textbox'), '{ArrowUp}')
  await expect.element(page.getByRole('option', { name: '4', selected: true })).toHaveFocus()
  // Index 4 no longer exists among two rows and is lowered to 1. Without that, the tab stop would
  // fall back to row 0.
  await rerender(<List itemCount={2} followMouse={false} />)
  expect(stops()).toEqual(['1'])
})

test('the resend countdown runs down to 0, and a new start begins its second anew', async () => {
  const { result, act } = await renderHook(() => useResendCountdown(2))
  // Faked after the hook has rendered, and limited to these two functions, so the other clocks
  // stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const seen: number[] = []
  // The numbers are milliseconds to advance. The second start comes 900 ms into the first second.
  for (const step of ['start', 900, 'start', 900, 100, 1000, 1000] as const) {
    await act(() => (step === 'start' ? result.current.start() : void vi.advanceTimersByTime(step)))
    seen.push(result.current.remaining)
  }
  // The fourth value is the telling one: 1800 ms after the first start, but 900 ms after the
  // second, 2 still remains. The next 100 ms complete that second and give 1. The last step shows
  // that the count stays at 0.
  expect(seen).toEqual([2, 2, 2, 2, 1, 0, 0])
})

test('a drag ends at the first move without a pressed button, since a menu of the browser swallows the release', async () => {
  const { result } = await renderHook(() => usePointerDrag())
  const [onMove, onEnd] = [vi.fn(), vi.fn()]
  const at = (type: string, clientX: number, buttons: number) =>
    new PointerEvent(type, { pointerId: 1, clientX, buttons })
  // `start` gets a native event here, and the cast gets it past the parameter's type.
  result.current.start(at('pointerdown', 10, 1) as never, { onMove, onEnd })
  for (const move of [at('pointermove', 15, 1), at('pointermove', 90, 0), at('pointermove', 95, 0)])
    document.dispatchEvent(move)
  // The move from 10 to 15 is reported as a travel of 5. The one to 90 has no button down, so it
  // ends the drag without being reported as a move, and the one to 95 finds no drag to act on.
  expect({ moves: onMove.mock.calls, ends: onEnd.mock.calls }).toEqual({
    moves: [[{ x: 5, y: 0 }]],
    ends: [['released']],
  })
})

// Blank text trims to nothing and gives an empty string. The family is several emoji bound by
// joiners, and the accented letter is two code points, so taking the first code point would cut
// both apart.
test.each([
  ['  ', ''],
  [' 👨‍👩‍👧 x', '👨‍👩‍👧'],
  ['e\u0301a', 'e\u0301'],
  ['澈屿', '澈'],
])('the first character of "%s"', (text, first) => {
  expect(firstGrapheme(text)).toBe(first)
})

test('a double click takes one row out of a list, further clicks take more, and a button that stays is pressed twice', async () => {
  // Listening has to begin before the first click, since the helper remembers the control from it.
  onTestFinished(keepDoubleClicks())
  // The buttons are blocks, so that removing a row moves the next one up to the same point under
  // the pointer. Each handler closes over the state of its render, so "Next 2" also needs a render
  // between the two clicks.
  function Rows() {
    const [names, setNames] = useState(['A', 'B', 'C'])
    const [count, setCount] = useState(0)
    return (
      <>
        {names.map((name) => (
          <button
            key={name}
            type="button"
            style={{ display: 'block' }}
            onClick={() => setNames(names.filter((other) => other !== name))}
          >
            {name}
          </button>
        ))}
        <button type="button" onClick={() => setCount(count + 1)}>
          Next {count}
        </button>
      </>
    )
  }
  const { container } = await render(<Rows />)
  await page.getByRole('button', { name: 'Next' }).dblClick()
  await page.getByRole('button', { name: 'A' }).dblClick()
  const shown = () => [...container.querySelectorAll('button')].map(({ textContent }) => textContent)
  // The first click removed A and the second, which fell on B, was dropped. Next stayed in the
  // page, so both its clicks counted.
  expect(shown()).toEqual(['B', 'C', 'Next 2'])
  // The first click removes B, the second is dropped, and the third, with a `detail` of 3, passes
  // and removes C.
  await page.getByRole('button', { name: 'B' }).click({ clickCount: 3 })
  expect(shown()).toEqual(['Next 2'])
})
