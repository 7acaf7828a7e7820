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

const IDS: ShortcutId[] = ['UNDO', 'REDO', 'CHART_PAN_LEFT', 'REPLAY_PLAY_PAUSE', 'CYCLE_TIMEFRAME_F8', 'SAVE_SCRIPT']
const ALL_KEYS = '{Control>}z{/Control}{ArrowLeft} {F8}{Control>}s{/Control}'

function Root({ children }: { children?: ReactNode }) {
  const [showShortcuts, setShowShortcuts] = useState(false)
  useShortcut('SHOW_SHORTCUTS', () => setShowShortcuts(true))
  useShortcutDispatcher()
  return showShortcuts ? 'All shortcuts' : children
}

async function open(children?: ReactNode): Promise<string[]> {
  const ran: string[] = []
  for (const id of IDS) registerShortcut(id, () => ran.push(id))
  await render(<Root>{children}</Root>)
  return ran
}

/** Returns whether the browser is kept from acting on the event. */
const isTaken = (event: Event, target: Element = document.body) => !target.dispatchEvent(event)
const key = (init: KeyboardEventInit) => new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init })

test.each([
  {
    where: 'on the page',
    content: <div tabIndex={-1} data-testid="focus" />,
    run: ['UNDO', 'CHART_PAN_LEFT', 'REPLAY_PLAY_PAUSE', 'CYCLE_TIMEFRAME_F8'],
  },
  { where: 'while typing', content: <input data-testid="focus" />, run: ['CYCLE_TIMEFRAME_F8'] },
  {
    where: 'on a slider',
    content: <input type="range" data-testid="focus" />,
    run: ['UNDO', 'CYCLE_TIMEFRAME_F8'],
  },
  {
    where: 'on a tab',
    content: (
      <div role="tablist">
        <button data-testid="focus" />
      </div>
    ),
    run: ['UNDO', 'CYCLE_TIMEFRAME_F8'],
  },
  {
    where: 'in the editor',
    content: (
      <div data-shortcut-scope="editor">
        <textarea data-testid="focus" />
      </div>
    ),
    run: ['CYCLE_TIMEFRAME_F8', 'SAVE_SCRIPT'],
  },
  { where: 'in a dialog', content: <div aria-modal="true" tabIndex={-1} data-testid="focus" />, run: [] },
])('keys $where', async ({ content, run }) => {
  const ran = await open(content)
  page.getByTestId('focus').element().focus()
  await userEvent.keyboard(ALL_KEYS)
  expect(ran).toEqual(run)
})

test("the user's bindings replace the defaults, and a second binding runs the same handler", async () => {
  const ran = await open()
  workspace().setCustomShortcut('UNDO', 'F2')
  workspace().setCustomShortcut('REDO', UNBOUND_SHORTCUT)
  await userEvent.keyboard('{Control>}zy{Shift>}z{/Shift}{/Control}{F2}?')
  expect(ran).toEqual(['REDO', 'UNDO'])
  await expect.element(page.getByText('All shortcuts')).toBeVisible()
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
  expect(events.map((event) => isTaken(event))).toEqual([false, false, false, true, true])
  expect(ran).toEqual(['CHART_PAN_LEFT'])
  release()
  expect(availableShortcutDefinitions().map(({ id }) => id)).not.toContain('ESCAPE')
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
    clock.mockReturnValue(atMs)
    return isTaken(new WheelEvent('wheel', { deltaY: -3, bubbles: true, cancelable: true }), target)
  }
  expect([turn(0), turn(50), turn(100), turn(300, page.getByTestId('list').element())]).toEqual([
    true,
    true,
    true,
    false,
  ])
  expect(ran).toEqual(['UNDO', 'UNDO'])
})
