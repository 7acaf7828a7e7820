/*
 * Runs the shortcut dispatcher in a browser page and checks which actions ran, in which order, and
 * whether the browser lost the event. A test calls open, which registers recording handlers,
 * mounts Root around the content under test and returns the array they append to. Keys then come
 * from userEvent, which sends them to the focused element, or from hand-made events passed to
 * isTaken where layout, repetition or timing must be exact. Custom bindings set through
 * workspace() count from the next press.
 */
import { useState, type ReactNode } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { workspace } from '#state/workspace/workspace.testing.ts'
import { UNBOUND_SHORTCUT } from '#packages/core/shortcuts/customShortcuts.ts'
import {
  availableShortcutDefinitions,
  registerShortcut,
  useShortcut,
  useShortcutDispatcher,
} from './shortcutDispatcher.ts'
import type { ShortcutId } from '#packages/core/shortcuts/shortcutTable.ts'

const IDS: ShortcutId[] = [
  'UNDO',
  'REDO',
  'CHART_PAN_LEFT',
  'WATCHLIST_NEXT',
  'REPLAY_PLAY_PAUSE',
  'CYCLE_TIMEFRAME_F8',
  'TOGGLE_AI_PANEL',
  'SAVE_SCRIPT',
]
/**
 * The bare space between PageDown and F8 is a key press too, the one for REPLAY_PLAY_PAUSE.
 * Expected lists follow the order of these keys.
 */
const ALL_KEYS = '{Control>}z{/Control}{ArrowLeft}{PageDown} {F8}{Alt>}a{/Alt}{Control>}s{/Control}'

/**
 * Mounts the dispatcher's window listeners once, and registers one action through the hook, so
 * that its effect shows as text in place of the children.
 */
function Root({ children }: { children?: ReactNode }) {
  const [showShortcuts, setShowShortcuts] = useState(false)
  useShortcut('SHOW_SHORTCUTS', () => setShowShortcuts(true))
  useShortcutDispatcher()
  return showShortcuts ? 'All shortcuts' : children
}

async function open(children?: ReactNode): Promise<string[]> {
  const ran: string[] = []
  // push returns the new length, which is not false, so each of these handlers counts as having
  // taken its key.
  for (const id of IDS) registerShortcut(id, () => ran.push(id))
  await render(<Root>{children}</Root>)
  return ran
}

/** Returns whether the browser is kept from acting on the event. */
const isTaken = (event: Event, target: Element = document.body) => !target.dispatchEvent(event)
/**
 * Without bubbles the event would not get from the body to the listener on window, and without
 * cancelable preventDefault would do nothing and isTaken would report false.
 */
const key = (init: KeyboardEventInit) => new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init })

/**
 * A child 50 pixels high overflows these 20 pixels downwards only. So PageDown belongs to the
 * region, while ArrowLeft, which looks for sideways scrolling, still reaches the chart.
 */
const SCROLLING = { height: 20, overflow: 'auto' }
/**
 * What ALL_KEYS runs when the focus claims nothing. SAVE_SCRIPT is absent because its scope is the
 * editor, and REDO because ALL_KEYS holds no key for it.
 */
const ALL = [
  'UNDO',
  'CHART_PAN_LEFT',
  'WATCHLIST_NEXT',
  'REPLAY_PLAY_PAUSE',
  'CYCLE_TIMEFRAME_F8',
  'TOGGLE_AI_PANEL',
] as const

// Each row puts the focus where mayRun decides differently. A text field leaves just the function
// key, plus the action it names. A slider or a tab keeps the arrows, PageDown and Space, but lets
// Ctrl+Z and Alt+A through. A scrolling element gives up PageDown only if it carries the chart
// scope itself, not if an ancestor does. An open dialog stops everything, even F8.
test.each([
  { where: 'on the page', content: <div tabIndex={-1} data-testid="focus" />, run: ALL },
  { where: 'while typing', content: <input data-testid="focus" />, run: ['CYCLE_TIMEFRAME_F8'] },
  {
    where: 'in a field that names its own action',
    content: <input data-typing-shortcut="TOGGLE_AI_PANEL" data-testid="focus" />,
    run: ['CYCLE_TIMEFRAME_F8', 'TOGGLE_AI_PANEL'],
  },
  {
    where: 'on a slider',
    content: <input type="range" data-testid="focus" />,
    run: ['UNDO', 'CYCLE_TIMEFRAME_F8', 'TOGGLE_AI_PANEL'],
  },
  {
    where: 'on a tab',
    content: (
      <div role="tablist">
        <button data-testid="focus" />
      </div>
    ),
    run: ['UNDO', 'CYCLE_TIMEFRAME_F8', 'TOGGLE_AI_PANEL'],
  },
  {
    where: 'in a text that scrolls down',
    content: (
      <div style={SCROLLING} tabIndex={0} data-testid="focus">
        <div style={{ height: 50 }} />
      </div>
    ),
    run: ALL.filter((id) => id !== 'WATCHLIST_NEXT'),
  },
  {
    where: 'in a list that leaves them to the chart',
    content: (
      <div style={SCROLLING} data-shortcut-scope="chart">
        <div style={{ height: 50 }} tabIndex={0} data-testid="focus" />
      </div>
    ),
    run: ALL,
  },
  {
    where: 'in a list that scrolls inside what belongs to the charts',
    content: (
      <div data-shortcut-scope="chart">
        <div style={SCROLLING}>
          <div style={{ height: 50 }} tabIndex={0} data-testid="focus" />
        </div>
      </div>
    ),
    run: ALL.filter((id) => id !== 'WATCHLIST_NEXT'),
  },
  {
    where: 'in the studio’s text',
    content: (
      <div data-shortcut-scope="editor">
        <textarea data-testid="focus" />
      </div>
    ),
    run: ['CYCLE_TIMEFRAME_F8', 'SAVE_SCRIPT'],
  },
  {
    where: 'on the studio’s buttons',
    content: (
      <div data-shortcut-scope="editor">
        <button data-testid="focus" />
      </div>
    ),
    run: ['WATCHLIST_NEXT', 'CYCLE_TIMEFRAME_F8', 'TOGGLE_AI_PANEL', 'SAVE_SCRIPT'],
  },
  { where: 'in a dialog', content: <div aria-modal="true" tabIndex={-1} data-testid="focus" />, run: [] },
])('keys $where', async ({ content, run }) => {
  const ran = await open(content)
  page.getByTestId('focus').element().focus()
  await userEvent.keyboard(ALL_KEYS)
  expect(ran).toEqual(run)
})

// F8 is missing here although it works in text fields: mayRun checks for a covering window before
// it makes the exception for function keys.
test('keys change no chart that a window covers', async () => {
  document.documentElement.setAttribute('data-covered', '')
  // The attribute sits on the html element, outside what render mounts, so it has to be removed
  // even when the test fails.
  onTestFinished(() => document.documentElement.removeAttribute('data-covered'))
  const ran = await open()
  await userEvent.keyboard(ALL_KEYS)
  expect(ran).toEqual(['TOGGLE_AI_PANEL'])
})

test('a character that Option writes on a Mac stays in the field', async () => {
  const ran = await open(<input data-typing-shortcut="TOGGLE_AI_PANEL" data-testid="focus" />)
  const press = (key: string) =>
    isTaken(
      new KeyboardEvent('keydown', { key, code: 'KeyA', altKey: true, bubbles: true, cancelable: true }),
      page.getByTestId('focus').element(),
    )
  // Both presses give the binding Alt+A, the first through its code KeyA. "å" differs from the
  // key's own letter, so it counts as text and stays in the field; "a" doesn't, so the action
  // runs.
  expect([press('å'), press('a'), ran]).toEqual([false, true, ['TOGGLE_AI_PANEL']])
})

const ctrl = { ctrlKey: true }
const shift = { shiftKey: true }
// Latin letters count by what they type, so the German "z" on KeyY still undoes. Cyrillic ones
// count by position: "я" on KeyZ becomes Z. Where "/" needs Shift, "Ctrl+Shift+/" matches nothing
// at first and is tried again as "Ctrl+/".
test.each<{ keyboard: string; presses: KeyboardEventInit[] }>([
  {
    keyboard: 'American',
    presses: [
      { key: 'z', code: 'KeyZ', ...ctrl },
      { key: 'y', code: 'KeyY', ...ctrl },
      { key: 'F', code: 'KeyF', ...shift },
      { key: '/', code: 'Slash' },
      { key: '/', code: 'Slash', ...ctrl },
    ],
  },
  {
    keyboard: 'German',
    presses: [
      { key: 'z', code: 'KeyY', ...ctrl },
      { key: 'y', code: 'KeyZ', ...ctrl },
      { key: 'F', code: 'KeyF', ...shift },
      { key: '/', code: 'Digit7', ...shift },
      { key: '/', code: 'Digit7', ...ctrl, ...shift },
    ],
  },
  {
    keyboard: 'French',
    presses: [
      { key: 'z', code: 'KeyW', ...ctrl },
      { key: 'y', code: 'KeyY', ...ctrl },
      { key: 'F', code: 'KeyF', ...shift },
      { key: '/', code: 'Period', ...shift },
      { key: '/', code: 'Period', ...ctrl, ...shift },
    ],
  },
  {
    keyboard: 'Russian',
    presses: [
      { key: 'я', code: 'KeyZ', ...ctrl },
      { key: 'н', code: 'KeyY', ...ctrl },
      { key: 'А', code: 'KeyF', ...shift },
      { key: '/', code: 'Backslash', ...shift },
      { key: '/', code: 'Backslash', ...ctrl, ...shift },
    ],
  },
])('a $keyboard keyboard has the same shortcuts', async ({ presses }) => {
  const ran = await open()
  for (const id of ['TOGGLE_FULLSCREEN', 'OPEN_INDICATOR_PICKER', 'SHOW_SHORTCUTS'] as const) {
    // The newest handler is asked first, so this one takes SHOW_SHORTCUTS before Root's.
    // Registering after the render works because handlers are looked up at each press.
    registerShortcut(id, () => ran.push(id))
  }
  for (const press of presses) isTaken(key(press))
  expect(ran).toEqual(['UNDO', 'REDO', 'TOGGLE_FULLSCREEN', 'OPEN_INDICATOR_PICKER', 'SHOW_SHORTCUTS'])
})

test('Shift and a sign keep a binding of their own', async () => {
  const ran = await open()
  registerShortcut('OPEN_INDICATOR_PICKER', () => ran.push('OPEN_INDICATOR_PICKER'))
  // The full binding is looked up before Shift is dropped from it. In the other order this press
  // would count as "/" and open the indicator picker.
  workspace().setCustomShortcut('UNDO', 'Shift+/')
  isTaken(key({ key: '/', code: 'Digit7', ...shift }))
  expect(ran).toEqual(['UNDO'])
})

test("the user's bindings replace the defaults until they are reset, and a second binding runs the same handler", async () => {
  const ran = await open()
  workspace().setCustomShortcut('UNDO', 'F2')
  workspace().setCustomShortcut('REDO', UNBOUND_SHORTCUT)
  await userEvent.keyboard('{Control>}zy{Shift>}z{/Shift}{/Control}{F2}?')
  // Ctrl+Z does nothing now that UNDO is on F2. REDO still runs once, from its second binding,
  // which keeps its own key but shares the handler.
  expect(ran).toEqual(['REDO', 'UNDO'])
  await expect.element(page.getByText('All shortcuts')).toBeVisible()
  workspace().resetAllShortcuts()
  await userEvent.keyboard('{F2}{Control>}z{/Control}')
  // Just one more UNDO, from Ctrl+Z: after the reset F2 no longer runs it.
  expect(ran).toEqual(['REDO', 'UNDO', 'UNDO'])
})

test('a key is left to the browser unless a handler takes it, and a held key flips nothing', async () => {
  const ran = await open()
  const release = registerShortcut('ESCAPE', () => false)
  const events = [
    key({ key: 'F5' }),
    key({ key: 'Escape' }),
    key({ key: 'F8', isComposing: true }),
    key({ key: 'F8', repeat: true }),
    key({ key: 'ArrowLeft', repeat: true }),
  ]
  // F5 has no handler, Escape's declines, and a composing key yields no binding. The repeated F8
  // is kept from the browser without running, while a repeated pan runs.
  expect(events.map((event) => isTaken(event))).toEqual([false, false, false, true, true])
  expect(ran).toEqual(['CHART_PAN_LEFT'])
  release()
  // The list of definitions doesn't depend on handlers, so the action stays in it after its
  // release.
  expect(availableShortcutDefinitions().map(({ id }) => id)).toContain('ESCAPE')
})

test('a bound wheel fires at most every 80 ms, and leaves a list its own scrolling', async () => {
  workspace().setCustomShortcut('UNDO', 'WheelUp')
  const ran = await open(
    <div data-testid="list" style={{ height: 10, overflow: 'auto' }}>
      <div style={{ height: 50 }} />
    </div>,
  )
  const clock = vi.spyOn(performance, 'now')
  onTestFinished(() => clock.mockRestore())
  const turn = (atMs: number, target?: Element) => {
    // The guard reads performance.now, so a fixed value makes the gaps between turns exact.
    clock.mockReturnValue(atMs)
    return isTaken(new WheelEvent('wheel', { deltaY: -3, bubbles: true, cancelable: true }), target)
  }
  // The gap is measured from the last turn that fired: 50 is too soon after 0, but 100 fires,
  // being 100 ms after 0. The turn at 50 is still kept from the browser. At 300 the guard is over,
  // and the list alone decides.
  expect([turn(0), turn(50), turn(100), turn(300, page.getByTestId('list').element())]).toEqual([
    true,
    true,
    true,
    false,
  ])
  expect(ran).toEqual(['UNDO', 'UNDO'])
})
