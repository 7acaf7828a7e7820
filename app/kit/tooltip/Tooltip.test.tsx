/*
 * Tests the tooltip in a real browser, mostly with real mouse and keyboard input: what opens and
 * closes it, where its bubble lies, and what the anchor keeps of its own props. Where no tooltip
 * may appear, a test first waits some frames, because its absence right after an event would prove
 * little. After each test the zoom is reset and the mouse moved away, so that neither reaches into
 * the next.
 */
import { createRef, Profiler } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import '#app/kit/theme/theme.testing.ts'
import { Tooltip, type TooltipProps } from './Tooltip.tsx'

/**
 * Ten minutes, far longer than a test runs, so a tooltip that shows with this delay did not get
 * there by waiting.
 */
const NEVER_MS = 600_000
const tooltip = page.getByRole('tooltip')
const button = page.getByRole('button')

async function frames(count: number) {
  for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame)
}

afterEach(async () => {
  document.documentElement.style.zoom = ''
  await userEvent.hover(document.documentElement, { position: { x: 600, y: 0 }, force: true })
})

test('the mouse waits for the first tooltip, but not for the next', async () => {
  await render(
    <>
      {['a', 'b'].map((name) => (
        <Tooltip key={name} content={`About ${name}`} delay={NEVER_MS}>
          <button>{name}</button>
        </Tooltip>
      ))}
    </>,
  )
  await button.last().hover()
  await frames(5)
  expect(tooltip.query()).toBeNull()
  // Focus by key opens the tooltip of `a` without the delay. With one open, the mouse then gets
  // that of `b` at once too.
  await userEvent.tab()
  await button.first().hover()
  await button.last().hover()
  await expect.element(page.getByRole('tooltip', { name: 'About b' })).toBeVisible()
})

// A case has either an `act` or a `change`. Without a `change` the second render passes the same
// props, so it is the act that closes the tooltip.
test.each<{ name: string; act?: () => Promise<void>; change?: Partial<TooltipProps> }>([
  { name: 'a click', act: () => userEvent.keyboard('{Enter}') },
  { name: 'Escape', act: () => userEvent.keyboard('{Escape}') },
  { name: 'being disabled', change: { disabled: true } },
  { name: 'losing its content', change: { content: '' } },
])('keyboard focus shows it at once, and $name closes it', async ({ act, change }) => {
  const [ref, onFocus] = [createRef<HTMLButtonElement>(), vi.fn()]
  const example = (props?: Partial<TooltipProps>) => (
    <Tooltip content="<b>Magnet</b>" delay={NEVER_MS} {...props}>
      <button ref={ref} onFocus={onFocus} aria-describedby="own">
        m
      </button>
    </Tooltip>
  )
  const { rerender } = await render(example())
  await userEvent.tab()
  // Markup in a string is shown as text and not rendered.
  await expect.element(tooltip).toHaveTextContent('<b>Magnet</b>')
  // The anchor's own description stays first and the tooltip's id follows it. After closing, only
  // `own` may be left.
  expect(ref.current!.getAttribute('aria-describedby')).toBe(`own ${tooltip.element().id}`)
  // The tooltip puts its own focus handler on the anchor, so it has to call the one that was
  // there.
  expect(onFocus).toHaveBeenCalledOnce()
  await act?.()
  await rerender(example(change))
  expect(tooltip.query()).toBeNull()
  expect(ref.current!.getAttribute('aria-describedby')).toBe('own')
})

test('a focus that a key has moved shows it until the mouse moves', async () => {
  await render(
    <>
      <Tooltip content="About a">
        <button>a</button>
      </Tooltip>
      <button>b</button>
    </>,
  )
  await userEvent.tab()
  await expect.element(tooltip).toBeVisible()
  // The second button has no tooltip, so this move can only end the one that the focus opened.
  await button.last().hover()
  await expect.element(tooltip).not.toBeInTheDocument()
})

// In every case the anchor ends up focused and matches `:focus-visible`, so the selector alone
// cannot decide. What moved the focus makes the difference.
test.each([
  { how: 'that a click has moved', act: () => button.last().click(), isShown: false },
  { how: 'that Enter has moved on', act: () => userEvent.keyboard('{Enter}'), isShown: true },
  {
    how: 'that is given back',
    async act() {
      // This click has already focused the anchor once, so the key below only gives the focus
      // back, and that must not open the tooltip.
      await button.first().click()
      button.last().element().focus()
      await userEvent.keyboard('{Enter}')
    },
    isShown: false,
  },
  {
    how: 'that comes from the browser’s own bars',
    async act() {
      // The window's `blur` imitates leaving the page. The click is dispatched by script, so no
      // press of a key or the mouse comes before it.
      window.dispatchEvent(new FocusEvent('blur'))
      button
        .last()
        .element()
        .dispatchEvent(new MouseEvent('click', { bubbles: true }))
    },
    isShown: true,
  },
])('a focus $how shows it: $isShown', async ({ act, isShown }) => {
  const ref = createRef<HTMLButtonElement>()
  await render(
    <>
      <Tooltip content="About a">
        <button ref={ref}>a</button>
      </Tooltip>
      <button autoFocus onClick={() => ref.current!.focus({ focusVisible: true } as FocusOptions)}>
        choose
      </button>
    </>,
  )
  await act()
  await expect.element(button.first()).toHaveFocus()
  // Gives a tooltip that must not show the time to appear.
  await frames(2)
  // `matches` confirms that the focus really was visible. Without it, a missing tooltip could
  // simply mean that the browser did not count the focus as one.
  expect({ matches: ref.current!.matches(':focus-visible'), isShown: tooltip.query() !== null }).toEqual({
    matches: true,
    isShown,
  })
})

test('a disabled anchor explains itself and still hears a click', async () => {
  const onClick = vi.fn()
  const { container } = await render(
    <Tooltip content="Blocked" delay={0}>
      <button disabled onClick={onClick}>
        Update
      </button>
    </Tooltip>,
  )
  // A disabled button sends no mouse events, so it sits in a wrapper, the container's first
  // element, which takes the hover and the click for it.
  await userEvent.hover(container.firstElementChild!)
  await expect.element(tooltip).toBeVisible()
  await userEvent.click(container.firstElementChild!)
  expect(onClick).toHaveBeenCalledOnce()
  await expect.element(tooltip).not.toBeInTheDocument()
})

test('it does not stay behind when its focused anchor is disabled', async () => {
  const example = (disabled: boolean) => (
    <Tooltip content="Undo">
      <button disabled={disabled}>u</button>
    </Tooltip>
  )
  const { rerender } = await render(example(false))
  await userEvent.tab()
  await expect.element(tooltip).toBeVisible()
  // Disabling the button wraps it and so replaces its element, and no blur comes from the old one.
  // The next line does not poll, because the tooltip must already be gone after this render.
  await rerender(example(true))
  expect(tooltip.query()).toBeNull()
})

/**
 * In each corner the bubble has room on only one side of the anchor and must also be kept inside
 * the window's edge.
 */
const CORNERS = [
  { top: 0, left: 0 },
  { top: 0, right: 0 },
  { bottom: 0, left: 0 },
  { bottom: 0, right: 0 },
]

test.each([0.8, 1.25, 1.5])(
  'at zoom %d a huge text stays at its anchor and in the window, and then rests',
  async (zoom) => {
    document.documentElement.style.zoom = String(zoom)
    for (const corner of CORNERS) {
      const onRender = vi.fn()
      const { unmount } = await render(
        <Profiler id="tooltip" onRender={onRender}>
          <Tooltip content={'x'.repeat(2000)} delay={0}>
            <button style={{ position: 'fixed', width: 40, ...corner }}>a</button>
          </Tooltip>
        </Profiler>,
      )
      await button.hover()
      await expect
        .poll(() => {
          const [box, anchor] = [tooltip.element().getBoundingClientRect(), button.element().getBoundingClientRect()]
          // One of the two differences is negative, depending on whether the bubble lies below or
          // above the anchor. The larger is the real gap.
          const gap = Math.max(box.top - anchor.bottom, anchor.top - box.bottom)
          const margin = 'left' in corner ? box.left : innerWidth - box.right
          // Both distances grow with the zoom: at 1.5 the gap is 9 px and the margin 12. The sum
          // of both errors has to stay below 2 px.
          return Math.abs(gap - 6 * zoom) + Math.abs(margin - 8 * zoom)
        })
        .toBeLessThan(2)
      // The text takes another size with its font.
      await document.fonts.ready
      await frames(3)
      // The font and the position have settled by now. A render after this would mean that the
      // bubble keeps correcting its own place.
      onRender.mockClear()
      await frames(3)
      expect(onRender).not.toHaveBeenCalled()
      await unmount()
    }
  },
)

test('an anchor that takes no ref is wrapped, and its click still runs once', async () => {
  // `Plain` ignores the `ref` it is given, so the tooltip finds no element after the first render
  // and wraps it.
  const Plain = ({ onClick }: { onClick: () => void }) => <button onClick={onClick}>a</button>
  const onClick = vi.fn()
  await render(
    <Tooltip content="About a" delay={0}>
      <Plain onClick={onClick} />
    </Tooltip>,
  )
  await button.hover()
  await expect.element(tooltip).toBeVisible()
  await button.click()
  // The click also bubbles to the wrapper, which takes over the child's `onClick` only when that
  // child is disabled. Otherwise it would run twice here.
  expect(onClick).toHaveBeenCalledOnce()
})
