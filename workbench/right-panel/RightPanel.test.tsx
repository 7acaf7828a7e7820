/*
 * Runs the right panel in a real browser page, with three made-up rows in place of the
 * application's own. Before each test the panel is rendered and tab requests are followed; the
 * tests then act through clicks, keys, page events or the workspace store and read the result from
 * the document. The store outlives a single test, so the setup puts back the stored tab.
 * Assertions poll because React may update the page after the action has returned.
 */
import { Bell, GraduationCap, List } from 'lucide-react'
import { useEffect, useReducer, type ComponentType } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { workspace } from '#state/workspace/workspace.testing.ts'
import { lazyScreen, type Screen } from '#workbench/places/lazyScreen.tsx'
import type { PaneRow } from '#workbench/places/rows.ts'
import { Pane, RightPanel } from './RightPanel.tsx'
import { followTabRequests } from './rightPanelCommands.ts'

/**
 * An object rather than a plain prop, so that a test can break and mend the pane after the rows
 * have been built. `Alerts` reads the flag at each render.
 */
const alerts = { isBroken: false }

function Alerts() {
  if (alerts.isBroken) throw new Error('Broken')
  return 'Alerts pane'
}

/**
 * Stands in for `lazyScreen` with a screen that is ready at once, so these panes never wait for a
 * load.
 */
const loaded = (Component: ComponentType): Screen => ({ Component, preload() {}, useIsReady: () => true })
const SHARED = { group: 'markets', workspaceMode: 'observe' } as const
const ROWS: PaneRow[] = [
  {
    ...SHARED,
    id: 'watchlist',
    labelKey: 'chrome.chartTab',
    icon: List,
    pane: loaded(() => 'Watchlist pane'),
  },
  { ...SHARED, id: 'alerts', labelKey: 'chrome.more', icon: Bell, pane: loaded(Alerts) },
  {
    ...SHARED,
    id: 'training',
    labelKey: 'chrome.maximize',
    icon: GraduationCap,
    isPassing: true,
    pane: loaded(() => 'Training pane'),
  },
]

/**
 * Gives `undefined` when no pane is in the document, which is how the tests recognise a collapsed
 * panel.
 */
const shownPane = () => document.querySelector('.pane')?.textContent
/**
 * Matches the start of the name only, because the button's accessible name grows once its pane is
 * open.
 */
const clickAlerts = () => page.getByRole('button', { name: /^More/ }).click()

beforeEach(async () => {
  alerts.isBroken = false
  await speak('en')
  // No row has this id, so each test starts on the fallback pane, 'watchlist', with a stored tab
  // that differs from it.
  workspace().setRightPanelActiveTab('education')
  await render(
    <div style={{ display: 'flex', height: 300 }}>
      <RightPanel rows={ROWS} />
    </div>,
  )
  // Vitest calls a function returned from `beforeEach` after the test, which ends the following of
  // requests. Otherwise listeners would pile up, and one toggling event would be handled several
  // times.
  return followTabRequests(ROWS)
})

test('a stored tab without a row shows the first pane, and stays stored', () => {
  expect([shownPane(), workspace().rightPanelActiveTab]).toEqual(['Watchlist pane', 'education'])
})

test('a second click collapses the pane, which a request never does', async () => {
  await clickAlerts()
  await clickAlerts()
  await expect.poll(shownPane).toBeUndefined()
  // The first request reopens the collapsed pane, the second must not close it, and '__proto__'
  // matches no row, so it must change nothing, even if rows were looked up by key in an object.
  for (const tab of ['alerts', 'alerts', '__proto__']) eventBus.emit('switch-right-panel-tab', { tab })
  await expect.poll(shownPane).toBe('Alerts pane')
})

test('a key opens its pane, and closes it again', async () => {
  // With `toggles` the same event acts as a switch: three presses give open, closed, open.
  const press = () => eventBus.emit('switch-right-panel-tab', { tab: 'alerts', toggles: true })
  press()
  await expect.poll(shownPane).toBe('Alerts pane')
  press()
  await expect.poll(shownPane).toBeUndefined()
  press()
  await expect.poll(shownPane).toBe('Alerts pane')
})

test('a pane that only passes leaves the stored tab alone, and also a collapsed panel', async () => {
  workspace().setRightPanelCollapsed(true)
  eventBus.emit('switch-right-panel-tab', { tab: 'training' })
  await expect.poll(shownPane).toBe('Training pane')
  // The training pane is on screen at this point, yet the store still says 'education' and
  // collapsed, so clearing the passing pane leads back to a closed panel.
  expect(workspace()).toMatchObject({ rightPanelActiveTab: 'education', rightPanelCollapsed: true })
  workspace().setPassingPane(null)
  await expect.poll(shownPane).toBeUndefined()
})

test('a pane that throws leaves the rail working, and can be tried again', async () => {
  // React reports errors caught by a boundary to the console; the spy keeps this expected one out
  // of the test output.
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => logged.mockRestore())
  alerts.isBroken = true
  await clickAlerts()
  await expect.element(page.getByText('This part could not be shown')).toBeVisible()
  alerts.isBroken = false
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.poll(shownPane).toBe('Alerts pane')
})

test('a pane opens although something on the page changes all the time', async () => {
  const Ticker = () => {
    const [, tick] = useReducer((count: number) => count + 1, 0)
    useEffect(() => {
      const timer = setInterval(tick)
      return () => clearInterval(timer)
    }, [])
    return null
  }
  // Each part takes a millisecond, so that all of them never fit between two ticks.
  const Part = () => {
    // Blocks the thread on purpose: 60 parts of at least 1 ms make a render of 60 ms or more,
    // during which the ticker keeps asking for updates.
    const endMs = performance.now() + 1
    while (performance.now() < endMs);
    return null
  }
  const Slow = () => ['Slow pane', ...Array.from({ length: 60 }, (_, index) => <Part key={index} />)]
  const load = async () => {
    // Waits for a frame so that the pane is first rendered while its screen is still loading.
    await new Promise(requestAnimationFrame)
    return { Slow }
  }
  const pane = lazyScreen(load, 'Slow', 'chrome.more')
  const box = document.body.appendChild(document.createElement('div'))
  // Unlike `render`, it leaves React its own pace.
  const root = createRoot(box)
  onTestFinished(() => {
    root.unmount()
    box.remove()
  })
  // Only `pane` is replaced, while the id and label of the first row stay. The ticker is a sibling
  // in the same root, so its updates compete with the pane's render.
  root.render([<Ticker key="ticker" />, <Pane key="pane" row={{ ...ROWS[0]!, pane }} />])
  await expect.poll(() => box.textContent).toContain('Slow pane')
})

test('the keys size the panel within its limits, and it comes back as wide', async () => {
  const width = () => document.querySelector<HTMLElement>('.right-panel')?.offsetWidth
  page.getByRole('separator').element().focus()
  await userEvent.keyboard('{End}{ArrowLeft}')
  await expect.poll(width).toBe(560)
  workspace().setRightPanelCollapsed(true)
  // Collapsing takes `.right-panel` out of the document, so there is no width to read. The 560
  // must therefore be kept outside that element to return with it.
  await expect.poll(width).toBeUndefined()
  workspace().setRightPanelCollapsed(false)
  await expect.poll(width).toBe(560)
})
