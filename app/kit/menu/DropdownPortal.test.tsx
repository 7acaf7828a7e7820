/*
 * Runs the drop-down in a real browser to check its position, keys, focus and the ways it closes.
 * Most tests go through `open`, which mounts a menu between the buttons "before" and "after" and
 * opens it, so that Tab has a known neighbour on either side; tests that need other surroundings
 * render them themselves. Many expectations wait and retry, because a Tab is judged only a frame
 * after the key. The page zoom and the dialog stack outlive a test and have to be reset.
 */
import { StrictMode, useRef, useState, type CSSProperties } from 'react'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import '#app/kit/theme/theme.testing.ts'
import { dialogStack } from '#app/kit/dialog/dialogStack.ts'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { DropdownPortal, type DropdownPortalProps } from './DropdownPortal.tsx'
import { MenuItem } from './MenuItem.tsx'
import { useDropdown } from './useDropdown.ts'
import { WaitingMenu } from './WaitingMenu.tsx'

/**
 * A locator looks its element up at each use, so these can be shared by all tests and stay valid
 * when the menu opens again.
 */
const button = (name: string) => page.getByRole('button', { name })
const item = (name: string) => page.getByRole('menuitemradio', { name })
const menus = page.getByRole('menu')

/**
 * The options are spread after the defaults, so a test can replace any of them, even `onClose`.
 * Without children there are four items, of which "b" is ticked and "c" is disabled; the keyboard
 * tests depend on both.
 */
function Menu({
  name = 'anchor',
  at,
  children,
  ...options
}: Partial<DropdownPortalProps> & { name?: string; at?: CSSProperties }) {
  const anchorRef = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  return (
    <StrictMode>
      <button ref={anchorRef} style={at} onClick={() => setOpen(!isOpen)}>
        {name}
      </button>
      <DropdownPortal
        anchorRef={anchorRef}
        isOpen={isOpen}
        onClose={() => setOpen(false)}
        className="ks-menu"
        autoFocus
        {...options}
      >
        {children ??
          ['a', 'b', 'c', 'd'].map((label) => (
            <MenuItem
              key={label}
              role="menuitemradio"
              label={label}
              aria-checked={label === 'b'}
              disabled={label === 'c'}
              onClick={() => setOpen(false)}
            />
          ))}
      </DropdownPortal>
    </StrictMode>
  )
}

async function open(options: Parameters<typeof Menu>[0] = {}) {
  await render(
    <>
      <button>before</button>
      <Menu {...options} />
      <button>after</button>
    </>,
  )
  await button('anchor').click()
  // A popover has another role than a menu, so the wait follows the role the test asked for.
  await expect.element(page.getByRole(options.role ?? 'menu')).toBeVisible()
}

// The zoom sits on the root element, which rendering doesn't replace, so it would carry over into
// the next test.
afterEach(() => void (document.documentElement.style.zoom = ''))

const CORNERS = [
  { top: 0, left: 0 },
  { top: 0, right: 0 },
  { bottom: 0, left: 0 },
  { bottom: 0, right: 0 },
]

// Three zooms in four corners make twelve cases.
test.each([0.8, 1.25, 1.5].flatMap((zoom) => CORNERS.map((corner) => ({ zoom, corner }))))(
  'at zoom $zoom in the corner $corner the menu lies at its anchor, inside the window',
  async ({ zoom, corner }) => {
    document.documentElement.style.zoom = String(zoom)
    await open({ at: { position: 'fixed', ...corner } })
    const [anchor, menu] = [button('anchor'), menus].map((part) => part.element().getBoundingClientRect()) as [
      DOMRect,
      DOMRect,
    ]
    // In an upper corner the menu has to open below its anchor, in a lower one above it, so the
    // gap is measured between different edges.
    const gap = 'top' in corner ? menu.top - anchor.bottom : anchor.top - menu.bottom
    const margin = 'left' in corner ? menu.left : innerWidth - menu.right
    // The measured distances include the zoom, so they are divided by it: at 1.5, a gap of 6 px
    // counts as 4.
    expect(Math.abs(gap / zoom - 4)).toBeLessThan(1.1)
    expect(Math.abs(margin / zoom - 8)).toBeLessThan(1.1)
  },
)

test('content wider than the window is limited, and stays so', async () => {
  await open({ className: 'ks-popover', children: <div style={{ width: 5000, height: 20 }} /> })
  // A size that is worked out from the previous size could still creep after the first frame, so
  // several frames are checked.
  for (let frame = 0; frame < 5; frame++) {
    await new Promise(requestAnimationFrame)
    // The 16 px are the margin of 8 on either side.
    expect(menus.element().getBoundingClientRect().width).toBe(innerWidth - 16)
  }
})

test('the keys start at the ticked item, skip a disabled one and go on from the mouse', async () => {
  await open()
  await expect.element(item('b')).toHaveFocus()
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(item('d')).toHaveFocus()
  await expect.element(menus).toHaveAttribute('data-nav', 'keyboard')
  // The next arrow lands on "b", just below the hovered "a". This shows that the mouse has moved
  // the starting point away from "d".
  await item('a').hover()
  await expect.element(menus).toHaveAttribute('data-nav', 'pointer')
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(item('b')).toHaveFocus()
})

// Enter activates the focused item "b", whose click handler closes the menu, so the focus returns
// to the anchor just as after Escape.
test.each([
  { keys: '{Tab}', focus: 'after' },
  { keys: '{Shift>}{Tab}{/Shift}', focus: 'before' },
  { keys: '{Escape}', focus: 'anchor' },
  { keys: '{Enter}', focus: 'anchor' },
])('$keys closes the menu and leaves the focus on "$focus"', async ({ keys, focus }) => {
  await open()
  await userEvent.keyboard(keys)
  await expect.element(menus).not.toBeInTheDocument()
  await expect.element(button(focus)).toHaveFocus()
})

test('an inner menu counts as inside the outer one, and Escape takes only the inner', async () => {
  await open({
    children: (
      <Menu name="inner">
        <MenuItem role="menuitemradio" label="deep" />
      </Menu>
    ),
  })
  await button('inner').click()
  await item('deep').click()
  // "deep" has no click handler, so nothing should have closed. Had the outer menu taken the press
  // for one outside, a menu would be missing here.
  expect(menus.all()).toHaveLength(2)
  await userEvent.keyboard('{Escape}')
  await expect.element(button('inner')).toHaveFocus()
  expect(menus.all()).toHaveLength(1)
  await button('before').click()
  await expect.element(menus).not.toBeInTheDocument()
  // The press has given the focus to another button, and the closing menu must not pull it back to
  // its anchor.
  await expect.element(button('before')).toHaveFocus()
})

test('a dialog that a shortcut opens closes the menu, which would cover it; one asked for inside does not', async () => {
  const openDialog = (id: string) => dialogStack.getState().push(id, 1)
  // The stack is shared beyond this test, so both dialogs are removed even when an expectation
  // fails.
  onTestFinished(() => ['a', 'b'].forEach((id) => dialogStack.getState().pop(id)))
  await open({ children: <MenuItem label="Ask" onClick={() => openDialog('a')} /> })
  await page.getByRole('menuitem', { name: 'Ask' }).click()
  await expect.element(menus).toBeVisible()
  // The click on "Ask" was recorded as a choice inside. A key other than Enter or Space clears
  // that record; without it, the second dialog would also count as asked for in the menu.
  await userEvent.keyboard('{F7}')
  openDialog('b')
  await expect.element(menus).not.toBeInTheDocument()
})

test('with its own key handler the arrows are the caller’s, and Tab still reports leaving', async () => {
  const [onKeyDown, onTabExit] = [vi.fn(), vi.fn()]
  await open({ onKeyDown, onTabExit })
  // With the caller's handler the focus starts at the first item, not at the ticked "b".
  await expect.element(item('a')).toHaveFocus()
  await userEvent.keyboard('{ArrowDown}')
  // The mock handler moves nothing, so the focus stays unless the menu still acts on arrows by
  // itself.
  await expect.element(item('a')).toHaveFocus()
  await userEvent.tab({ shift: true })
  // Leaving is reported in an animation frame after the key, so the call has to be waited for.
  await expect.poll(() => onTabExit).toHaveBeenCalledOnce()
  expect(onKeyDown).toHaveBeenCalled()
})

test('disabled items that explain themselves keep a whole row each', async () => {
  await open({
    children: ['a', 'b'].map((label) => (
      <Tooltip key={label} content="Why not">
        <MenuItem role="menuitemradio" label={label} disabled />
      </Tooltip>
    )),
  })
  // Equal widths alone would also hold for two rows that had both shrunk, so the width itself is
  // checked.
  expect([item('a'), item('b')].map((row) => row.element().clientWidth)).toEqual([150, 150])
})

test('the Escape that closes a menu also takes a tooltip elsewhere', async () => {
  await render(
    <Tooltip content="Hint" delay={0}>
      <button style={{ float: 'right' }}>elsewhere</button>
    </Tooltip>,
  )
  await open()
  await button('elsewhere').hover()
  await expect.element(page.getByRole('tooltip')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  // Read at once, without a retry: a single key press has to take both away.
  expect([menus.query(), page.getByRole('tooltip').query()]).toEqual([null, null])
})

// React passes events from a portal on to its React parents, so without a stop a click in the menu
// would reach the row although the menu lies elsewhere in the page.
test('choosing an item is no click on the row that holds the menu', async () => {
  const onRowClick = vi.fn()
  await render(
    <div onClick={onRowClick}>
      <Menu />
    </div>,
  )
  await button('anchor').click()
  // Opening the menu was itself a click inside the row, which rightly reached the handler; only
  // later calls matter.
  onRowClick.mockClear()
  await item('a').click()
  expect(onRowClick).not.toHaveBeenCalled()
})

test('a switch makes its row no higher than the others', async () => {
  await open({ children: <MenuItem role="menuitemradio" label="a" trailing={<Switch size="sm" />} /> })
  expect(item('a').element().clientHeight).toBe(28)
})

// A lone input is both the first and the last field, so it serves for either direction. The
// paragraph covers content in which nothing can take the focus.
test.each([
  { name: 'its last field', children: <input />, keys: '{Tab}', focus: 'after' },
  { name: 'its first field', children: <input />, keys: '{Shift>}{Tab}{/Shift}', focus: 'before' },
  { name: 'a plain text', children: <p>text</p>, keys: '{Tab}', focus: 'after' },
])('Tab leaves a popover from $name at its anchor, not at the end of the page', async ({ children, keys, focus }) => {
  await open({ role: 'dialog', children })
  // `closest` also matches the element itself, so this holds whether a field or the popover has
  // the focus. A Tab sent earlier would start from the anchor.
  await expect.poll(() => document.activeElement?.closest('[role="dialog"]')).not.toBeNull()
  await userEvent.keyboard(keys)
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  await expect.element(button(focus)).toHaveFocus()
})

test('a Tab that picks a candidate of the input method leaves no popover', async () => {
  await open({ role: 'dialog', children: <input /> })
  const field = page.getByRole('textbox')
  await expect.element(field).toHaveFocus()
  // A dispatched event has no default action, so the browser itself moves nothing; only the
  // drop-down's own handling could take the focus away.
  field.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', isComposing: true, bubbles: true }))
  await expect.element(field).toHaveFocus()
})

test('Tab goes from part to part of a date in a popover', async () => {
  await open({ role: 'dialog', children: <input type="date" aria-label="day" /> })
  await expect.element(page.getByLabelText('day')).toHaveFocus()
  await userEvent.tab()
  // The browser moves between the parts within one element, so the focused element stays the same.
  // A drop-down that took Tab at the last field for an exit would close here.
  await expect.element(page.getByLabelText('day')).toHaveFocus()
})

test.each([
  { name: 'Escape', dismiss: () => userEvent.keyboard('{Escape}') },
  { name: 'a press elsewhere', dismiss: () => button('elsewhere').click() },
])('$name dismisses a menu whose code is still loading', async ({ dismiss }) => {
  // The promise never settles, so the fallback stays for the whole test.
  const Items = lazyWithRetry(() => new Promise<{ Items: () => string }>(() => {}), 'Items', 'Items')
  function LateMenu() {
    // The waiting menu and the real one get the same `dropdown` props, so dismissing either
    // changes the same open state, which the anchor shows in `aria-expanded`.
    const { button: anchor, dropdown } = useDropdown()
    return (
      <>
        <button {...anchor}>anchor</button>
        <button>elsewhere</button>
        <LateBoundary screen={Items} mayLoad={dropdown.isOpen} fallback={<WaitingMenu {...dropdown} />}>
          <DropdownPortal {...dropdown}>
            <Items />
          </DropdownPortal>
        </LateBoundary>
      </>
    )
  }
  await render(<LateMenu />)
  await button('anchor').click()
  await expect.element(button('anchor')).toHaveAttribute('aria-expanded', 'true')
  await dismiss()
  await expect.element(button('anchor')).toHaveAttribute('aria-expanded', 'false')
})
