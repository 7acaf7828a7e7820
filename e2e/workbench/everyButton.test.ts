// Every button and menu item of the frame does something. The buttons are painted from the tables of
// `workbench/places/`, so a new row is pressed here without further work.
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { PHONE, type PageOptions } from '#e2e/harness/openPage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { closeLayers, eachBarButton, eachMenuItem, LAYERS } from './frameButtons.ts'
import { openWorkbench } from './openWorkbench.ts'

/** A sweep presses about a hundred items. */
const SWEEP_TIMEOUT_MS = 300_000

test.each<{ name: string; options: PageOptions }>([
  { name: 'signed in', options: {} },
  { name: 'signed out', options: { account: undefined } },
  { name: 'on a phone', options: PHONE },
])(
  'nothing is dead, $name',
  async ({ options }) => {
    const page = await openWorkbench('/', { ...options, reducedMotion: 'reduce' })
    for await (const button of eachBarButton(page)) {
      await page.evaluate(() => hostedChart.controller.zoomByDelta(2))
      const hasMenu = (await button.getAttribute('aria-haspopup')) !== null
      await press(button)
      if (hasMenu) for await (const item of eachMenuItem(button)) await press(item)
      await closeLayers(page)
      await page.evaluate(() => {
        workspaceState().setChartLayout({ rows: 1, cols: 1 })
        workspaceState().setTimeframe('1d')
      })
      await waitForSeries(page)
    }
  },
  SWEEP_TIMEOUT_MS,
)

async function press(control: Locator): Promise<void> {
  const name = (await control.getAttribute('aria-label')) ?? (await control.textContent())
  await control.evaluate((element) =>
    element.closest('[role="dialog"], [role="menu"]')?.setAttribute('data-pressed-in', ''),
  )
  const before = await visibleState(control.page())
  await control.click()
  await expect.poll(() => visibleState(control.page()), { message: `"${name}" did nothing` }).not.toBe(before)
}

/** What a press may change. A menu that only closes does not count, nor does anything that changes with a tick. */
function visibleState(page: Page): Promise<string> {
  return page.evaluate((layers) => {
    const workspace = { ...workspaceState(), chartSessions: null, loadingSymbols: null }
    const opened = [...document.querySelectorAll(layers)].filter(
      (layer) => !layer.matches('[data-pressed-in], :has([data-pressed-in])'),
    )
    const view = hostedChart.controller.getViewport().getCandleWidth()
    const tool = hostedChart.status.getState().drawings?.manager.getCurrentTool()
    const page = [
      document.documentElement.dataset['theme'],
      !!document.fullscreenElement,
      !!document.querySelector('.narrow-pane'),
      [...document.querySelectorAll('.ks-toast--success')].map((toast) => toast.textContent),
    ]
    return JSON.stringify([workspace, opened.length, view, tool, page])
  }, LAYERS)
}
