import { Bell, GraduationCap, List } from 'lucide-react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { workspace } from '#state/workspace/workspace.testing.ts'
import type { PaneRow } from '#workbench/places/rows.ts'
import { RightPanel } from './RightPanel.tsx'
import { followTabRequests } from './rightPanelCommands.ts'

const alerts = { isBroken: false }

function Alerts() {
  if (alerts.isBroken) throw new Error('Broken')
  return 'Alerts pane'
}

const SHARED = { group: 'markets', workspaceMode: 'observe' } as const
const ROWS: PaneRow[] = [
  {
    ...SHARED,
    id: 'watchlist',
    labelKey: 'chrome.chartTab',
    icon: List,
    pane: { Component: () => 'Watchlist pane', preload() {} },
  },
  { ...SHARED, id: 'alerts', labelKey: 'chrome.more', icon: Bell, pane: { Component: Alerts, preload() {} } },
  {
    ...SHARED,
    id: 'training',
    labelKey: 'chrome.maximize',
    icon: GraduationCap,
    isPassing: true,
    pane: { Component: () => 'Training pane', preload() {} },
  },
]

const shownPane = () => document.querySelector('.pane')?.textContent
const clickAlerts = () => page.getByRole('button', { name: /^More/ }).click()

beforeEach(async () => {
  alerts.isBroken = false
  await speak('en')
  workspace().setRightPanelActiveTab('education')
  await render(
    <div style={{ display: 'flex', height: 300 }}>
      <RightPanel rows={ROWS} />
    </div>,
  )
  return followTabRequests(ROWS)
})

test('a stored tab without a row shows the first pane, and stays stored', () => {
  expect([shownPane(), workspace().rightPanelActiveTab]).toEqual(['Watchlist pane', 'education'])
})

test('a second click collapses the pane, which a request never does', async () => {
  await clickAlerts()
  await clickAlerts()
  await expect.poll(shownPane).toBeUndefined()
  for (const tab of ['alerts', 'alerts', '__proto__']) eventBus.emit('switch-right-panel-tab', { tab })
  await expect.poll(shownPane).toBe('Alerts pane')
})

test('a key opens its pane, and closes it again', async () => {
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
  expect(workspace()).toMatchObject({ rightPanelActiveTab: 'education', rightPanelCollapsed: true })
  workspace().setPassingPane(null)
  await expect.poll(shownPane).toBeUndefined()
})

test('a pane that throws leaves the rail working, and can be tried again', async () => {
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => logged.mockRestore())
  alerts.isBroken = true
  await clickAlerts()
  await expect.element(page.getByText('This part could not be shown')).toBeVisible()
  alerts.isBroken = false
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.poll(shownPane).toBe('Alerts pane')
})

test('the keys size the panel within its limits', async () => {
  page.getByRole('separator').element().focus()
  await userEvent.keyboard('{End}{ArrowLeft}')
  await expect.element(page.getByRole('separator')).toHaveAttribute('aria-valuenow', '560')
})
