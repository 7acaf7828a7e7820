/*
 * Renders small stacks of traps, overlays and scrollable regions in a browser and checks where the
 * focus, the Escape key and the body's styles end up. Most tests build the page with a function of
 * its state and call `rerender` with another state, so that traps open, close or swap in a single
 * commit. Where the time before the next frame matters, `requestAnimationFrame` is replaced, and
 * `onTestFinished` puts it back even when a check fails.
 */
import { Fragment, StrictMode, useRef, useState, type ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { isFocusReachedByKey } from '#app/kit/interaction/newestInput.ts'
import { letKeysScroll } from './letKeysScroll.ts'
import { lockBodyScroll } from './lockBodyScroll.ts'
import { useEscapeClose } from './useEscapeClose.ts'
import { useFocusTrap } from './useFocusTrap.ts'

const button = (name: string) => page.getByRole('button', { name, exact: true })

/**
 * While `isClosing` is set, the hook is off but the element stays in the page, inert. So a trap
 * can end here without being unmounted.
 */
function Trap({ children, isClosing = false }: { children?: ReactNode; isClosing?: boolean }) {
  const ref = useFocusTrap({ enabled: !isClosing })
  return (
    <div ref={ref} data-testid="trap" inert={isClosing}>
      {children}
    </div>
  )
}

function Escapable({
  enabled = true,
  onEscape,
  children,
}: {
  enabled?: boolean
  onEscape: () => void
  children?: ReactNode
}) {
  const ref = useRef<HTMLDivElement>(null)
  useEscapeClose(onEscape, enabled, ref)
  return <div ref={ref}>{children}</div>
}

// Each case has one element with the text "wanted", and the controls beside it are decoys. In the
// last case the text lies directly in the container, so the container itself must have the focus.
test.each([
  { name: 'the first control', content: <button>wanted</button> },
  {
    name: 'the marked control',
    content: [
      <input key="a" />,
      <button key="b" data-autofocus>
        wanted
      </button>,
    ],
  },
  {
    name: 'a control that took it itself',
    content: [
      <input key="a" />,
      <button key="b" autoFocus>
        wanted
      </button>,
    ],
  },
  {
    name: 'no hidden or disabled one',
    content: [<input key="a" data-autofocus hidden />, <input key="b" disabled />, <button key="c">wanted</button>],
  },
  {
    name: 'a control before the one that closes',
    content: [<button key="a" data-closes />, <button key="b">wanted</button>],
  },
  { name: 'the container without controls', content: 'wanted' },
])('the first focus goes to $name', async ({ content }) => {
  // In development, StrictMode runs each effect, its cleanup and the effect again, so the first
  // focus has to survive being released and set up once more.
  await render(<Trap>{content}</Trap>, { wrapper: StrictMode })
  await new Promise(requestAnimationFrame)
  await expect.element(page.getByText('wanted')).toHaveFocus()
})

test('Tab wraps from a radio group, which is one stop', async () => {
  await render(
    <>
      <Trap>
        <button>first</button>
        <input type="radio" name="group" defaultChecked />
        <input type="radio" name="group" />
      </Trap>
      <button>outside</button>
    </>,
  )
  await expect.element(button('first')).toHaveFocus()
  // The first Tab goes from "first" to the checked radio, the second has to wrap. If the unchecked
  // radio counted as a stop still ahead, the browser would handle that Tab itself and leave the
  // group for "outside".
  await userEvent.keyboard('{Tab}{Tab}')
  await expect.element(button('first')).toHaveFocus()
})

test('a Tab that picks a candidate of the input method stays in the last field', async () => {
  await render(
    <Trap>
      <button>first</button>
      <input autoFocus />
    </Trap>,
  )
  const field = page.getByRole('textbox')
  await expect.element(field).toHaveFocus()
  // The browser does nothing of its own on a dispatched event, so only a listener could move the
  // focus here. The field is the last stop, where an ordinary Tab would wrap to "first".
  field.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', isComposing: true, bubbles: true }))
  await expect.element(field).toHaveFocus()
})

test('when the opener is gone, Tab stays in the trap below', async () => {
  function Stack() {
    const [step, setStep] = useState(0)
    return (
      <>
        <button>page</button>
        <Trap>
          {step === 0 && <button onClick={() => setStep(1)}>open</button>}
          <button>below</button>
        </Trap>
        {step === 1 && (
          <Trap>
            <button onClick={() => setStep(2)}>close</button>
          </Trap>
        )}
        <button>after</button>
      </>
    )
  }
  await render(<Stack />)
  await button('open').click()
  await button('close').click()
  // "open" went in the render that mounted the second trap, so there is no opener to return to.
  // "below" is the only stop left in the first trap, while "page" and "after" lie outside it.
  await userEvent.tab()
  await expect.element(button('below')).toHaveFocus()
})

test('keys that come before the next frame go into what has opened, and to its opener once that has closed', async () => {
  const onClick = vi.fn()
  const stack = (isOpen: boolean) => (
    <>
      <button onClick={onClick}>opener</button>
      {isOpen && (
        <Trap>
          <input aria-label="name" />
        </Trap>
      )}
    </>
  )
  const { rerender } = await render(stack(false))
  await button('opener').click()
  // From here on no frame callback runs, so a focus move that waits for a frame can come only from
  // a key.
  const delayed = vi.spyOn(window, 'requestAnimationFrame').mockReturnValue(0)
  onTestFinished(() => delayed.mockRestore())
  await rerender(stack(true))
  // The first key has to move the focus and still be typed into the field. If it only moved the
  // focus, the value would be "b".
  await userEvent.keyboard('ab')
  await expect.element(page.getByLabelText('name')).toHaveValue('ab')
  await rerender(stack(false))
  await userEvent.keyboard('{Enter}')
  // One call is from the click at the start, the other from this Enter on the opener.
  await expect.poll(() => onClick.mock.calls.length).toBe(2)
})

test('whoever takes another field before the next frame keeps it', async () => {
  const frames: FrameRequestCallback[] = []
  // `push` returns the new length, which serves as the frame's handle. `cancelAnimationFrame`
  // knows nothing of this list, so the loop below runs cancelled callbacks too.
  const delayed = vi.spyOn(window, 'requestAnimationFrame').mockImplementation((frame) => frames.push(frame))
  onTestFinished(() => delayed.mockRestore())
  await render(
    <Trap>
      <input data-autofocus aria-label="account" />
      <input aria-label="password" />
    </Trap>,
  )
  const field = page.getByLabelText('password')
  ;(field.element() as HTMLElement).focus()
  // The loop also reaches callbacks that are added while it runs, so a frame requested within a
  // frame gets its turn.
  for (const frame of frames) frame(0)
  await expect.element(field).toHaveFocus()
})

test('whoever goes on elsewhere before the next frame keeps the focus there', async () => {
  const stack = (isOpen: boolean) => (
    <>
      <button>opener</button>
      <input aria-label="elsewhere" />
      {isOpen && (
        <Trap>
          <button>inside</button>
        </Trap>
      )}
    </>
  )
  const { rerender } = await render(stack(false))
  await button('opener').click()
  await rerender(stack(true))
  await expect.element(button('inside')).toHaveFocus()
  const frames: FrameRequestCallback[] = []
  // Replaced only once "inside" has the focus, so that opening still uses real frames and the list
  // holds what closing asks for.
  const delayed = vi.spyOn(window, 'requestAnimationFrame').mockImplementation((frame) => frames.push(frame))
  onTestFinished(() => delayed.mockRestore())
  await rerender(stack(false))
  const field = page.getByLabelText('elsewhere')
  ;(field.element() as HTMLElement).focus()
  for (const frame of frames) frame(0)
  await expect.element(field).toHaveFocus()
})

test("the focus goes to what took the opener's place, also when one trap led to another", async () => {
  // The key is the number of actions. Going from two to three mounts the whole group anew, and
  // even "settings" becomes another element. "sign in" was the last of two, and the focus is
  // expected on "account", the last of three, not on "news", which has the old index.
  const stack = (open: string | undefined, actions: string[]) => (
    <>
      <button>first</button>
      <div key={actions.length} className="actions">
        {actions.map((name) => (
          <button key={name}>{name}</button>
        ))}
      </div>
      {open && (
        <Trap key={open}>
          <button>{open}</button>
        </Trap>
      )}
    </>
  )
  const { rerender } = await render(stack(undefined, ['settings', 'sign in']))
  await button('sign in').click()
  await rerender(stack('form', ['settings', 'sign in']))
  await expect.element(button('form')).toHaveFocus()
  await rerender(stack(undefined, ['settings', 'news', 'account']))
  await rerender(stack('details', ['settings', 'news', 'account']))
  await expect.element(button('details')).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await rerender(stack(undefined, ['settings', 'news', 'account']))
  await expect.element(button('account')).toHaveFocus()
  // Enter was the last input before the trap closed, and still the returned focus must not count
  // as reached by key.
  expect(isFocusReachedByKey()).toBe(false)
})

test.each([
  { place: 'on the page', Ground: Fragment },
  { place: 'in a dialog', Ground: Trap },
])(
  'a dialog that follows another before the next frame gives the focus back to its opener $place',
  async ({ Ground }) => {
    function Stack() {
      const [step, setStep] = useState('none')
      // React would batch two plain `setStep` calls and never render "closing". `flushSync`
      // commits each step, so within one click the first trap is switched off, then unmounted as
      // the second one mounts, all before the next frame.
      const goOn = () => ['closing', 'second'].forEach((next) => flushSync(() => setStep(next)))
      return (
        <>
          <Ground>
            <button>page</button>
            <button onClick={() => setStep('first')}>opener</button>
          </Ground>
          {(step === 'first' || step === 'closing') && (
            <Trap key="first" isClosing={step === 'closing'}>
              <button onClick={goOn}>one</button>
            </Trap>
          )}
          {step === 'second' && (
            <Trap key="second">
              <button onClick={() => setStep('none')}>two</button>
            </Trap>
          )}
        </>
      )
    }
    await render(<Stack />)
    await button('opener').click()
    await button('one').click()
    await expect.element(button('two')).toHaveFocus()
    await button('two').click()
    await expect.element(button('opener')).toHaveFocus()
  },
)

test('a toast does not take the focus while the page around the opener is mounted anew', async () => {
  const stack = (open: string | undefined, action?: string) => (
    <>
      {action && (
        <div key={action} className="actions">
          <button>{action}</button>
        </div>
      )}
      {open && (
        <Trap key={open}>
          <button>{open}</button>
        </Trap>
      )}
      <section className="ks-toast-container">
        <button>dismiss</button>
      </section>
    </>
  )
  const { rerender } = await render(stack(undefined, 'sign in'))
  await button('sign in').click()
  await rerender(stack('form', 'sign in'))
  await expect.element(button('form')).toHaveFocus()
  await rerender(stack(undefined))
  // With no action and no trap, "dismiss" is the only control of the stack. Three frames give a
  // focus move that waits for one the time to go there wrongly.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  await rerender(stack('details', 'account'))
  await expect.element(button('details')).toHaveFocus()
  await rerender(stack(undefined, 'account'))
  await expect.element(button('account')).toHaveFocus()
})

test('a trap that a shortcut opens knows nothing of an opener that went long ago', async () => {
  const stack = (open?: string, opener?: string) => (
    <>
      <button>first</button>
      {opener && (
        <div>
          <button>{opener}</button>
        </div>
      )}
      {open && (
        <Trap key={open}>
          <button>{open}</button>
        </Trap>
      )}
    </>
  )
  const { rerender } = await render(stack(undefined, 'entry'))
  await button('entry').click()
  await rerender(stack('one'))
  await expect.element(button('one')).toHaveFocus()
  await rerender(stack())
  // The click and the blur leave the focus on the body, so the next trap opens with no control
  // focused, as it may after a shortcut.
  await button('first').click()
  ;(document.activeElement as HTMLElement).blur()
  await rerender(stack('two'))
  await expect.element(button('two')).toHaveFocus()
  await rerender(stack())
  // The body has to keep the focus, and a check made at once would pass before a late move. Hence
  // the wait first.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  expect(document.activeElement).toBe(document.body)
})

test('a trap that closes leaves the focus to one that opened in its place', async () => {
  const stack = (open?: string) => (
    <>
      <button>opener</button>
      {open && (
        <Trap key={open}>
          <button>{open}</button>
        </Trap>
      )}
    </>
  )
  const { rerender } = await render(stack())
  await button('opener').click()
  await rerender(stack('one'))
  await expect.element(button('one')).toHaveFocus()
  const onFocus = vi.fn()
  // The final focus alone would not show a detour. The listener also catches a focus that the
  // opener has only for a moment between the two traps.
  button('opener').element().addEventListener('focus', onFocus)
  await rerender(stack('two'))
  await expect.element(button('two')).toHaveFocus()
  expect(onFocus).not.toHaveBeenCalled()
})

test('Escape goes to the latest overlay, unless one inside it holds the focus', async () => {
  const answers: string[] = []
  const overlays = (isOuterOpen: boolean) => (
    <Escapable enabled={isOuterOpen} onEscape={() => answers.push('outer')}>
      <button>outer</button>
      <Escapable onEscape={() => answers.push('inner')}>
        <button>inner</button>
      </Escapable>
    </Escapable>
  )
  // The inner overlay is enabled from the first render and the outer one only from the second, so
  // the outer one is the latest although it contains the other. The callbacks only record, so both
  // are still there for the second Escape.
  const { rerender } = await render(overlays(false))
  await rerender(overlays(true))
  for (const name of ['outer', 'inner']) await userEvent.type(button(name), '{Escape}')
  expect(answers).toEqual(['outer', 'inner'])
})

test('scroll locks nest, fill the scroll bar’s room and put the styles back', () => {
  const { style } = document.body
  // Stands for a scroll bar of 15px. At a zoom factor of 1, the padding of 5px then becomes 5 + 15
  // = 20px.
  vi.spyOn(document.documentElement, 'clientWidth', 'get').mockReturnValue(innerWidth - 15)
  onTestFinished(() => void vi.restoreAllMocks())
  style.paddingRight = '5px'
  const [first, second] = [lockBodyScroll(), lockBodyScroll()]
  first()
  // Releasing the same lock twice must not count for the second one. Its symbol is already out of
  // the set, so `delete` returns false and the body stays frozen.
  first()
  expect([style.overflow, style.paddingRight]).toEqual(['hidden', '20px'])
  second()
  expect([style.overflow, style.paddingRight]).toEqual(['', '5px'])
})

test('the trap below takes the focus when the opener of the closed one has gone', async () => {
  // The string "opener" shows the button inside the lower trap. Anything else is rendered above
  // that trap, and the button goes in the same commit.
  const layers = (upper: ReactNode) => (
    <>
      <Trap>
        <button>below</button>
        {upper === 'opener' && <button autoFocus>opener</button>}
      </Trap>
      {upper !== 'opener' && upper}
    </>
  )
  const { rerender } = await render(layers('opener'))
  await expect.element(button('opener')).toHaveFocus()
  await rerender(
    layers(
      <Trap>
        <button>above</button>
      </Trap>,
    ),
  )
  await expect.element(button('above')).toHaveFocus()
  await rerender(layers(null))
  await expect.element(button('below')).toHaveFocus()
})

// In the first case React keeps the paragraph and changes its height, which the ResizeObserver
// sees. In the second a child is added while the region stays 40px high, so only the
// MutationObserver notices and has the sizes looked at again.
test.each([
  { name: 'is too high', short: <p />, long: <p style={{ height: 90 }} /> },
  { name: 'has a part too many', short: [<p key="a" />], long: [<p key="a" />, <p key="b" style={{ height: 90 }} />] },
])('a region of a fixed size is a tab stop only while its content $name', async ({ short, long }) => {
  const regionWith = (content: ReactNode) => (
    <div ref={letKeysScroll} data-testid="region" style={{ height: 40, overflow: 'auto' }}>
      {content}
    </div>
  )
  const { rerender } = await render(regionWith(short))
  const region = page.getByTestId('region')
  await expect.element(region).not.toHaveAttribute('tabindex')
  await rerender(regionWith(long))
  await expect.element(region).toHaveAttribute('tabindex', '0')
  await rerender(regionWith(short))
  await expect.element(region).not.toHaveAttribute('tabindex')
})
