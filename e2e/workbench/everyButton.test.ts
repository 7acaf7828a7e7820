// Every button and menu item of the frame does something. The buttons are painted from the tables of
// `workbench/places/`, so a new row is pressed here without further work.
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { PHONE, type PageOptions } from '#e2e/harness/openPage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openWorkbench } from './openWorkbench.ts'

const BARS = '.title-bar, .top-toolbar, .rail, .status-bar, .narrow-header, .bottom-bar'
const LAYERS = '[role="dialog"], [role="menu"]'
const PRESSABLE =
  ':not(:disabled, [aria-disabled="true"], [aria-current="true"], [role="menuitemradio"][aria-checked="true"])'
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
    for (const button of (await numberButtons(page)).toReversed()) {
      if (!(await button.evaluate((element, pressable) => element.matches(pressable), PRESSABLE))) continue
      await page.evaluate(() => hostedChart.controller.zoomByDelta(2))
      const hasMenu = (await button.getAttribute('aria-haspopup')) !== null
      await press(button)
      if (hasMenu) await pressItems(page, button)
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

/**
 * Returns the bars' buttons, each found by a number written on it: its position changes whenever another button comes or
 * goes. The data source's button is left out. It stands only while a probe has failed, as one does on a busy machine.
 */
async function numberButtons(page: Page): Promise<Locator[]> {
  const count = await page
    .locator(BARS)
    .locator('button:not([aria-label^="Market data"])')
    .evaluateAll((buttons) => buttons.map((button, index) => button.setAttribute('data-number', String(index))).length)
  return Array.from({ length: count }, (_, index) => page.locator(`[data-number="${index}"]`))
}

/** Presses each item of the menu that the button has opened. */
async function pressItems(page: Page, button: Locator): Promise<void> {
  const items = page.locator('[role^="menuitem"]:not(.timeframe-menu__pin)')
  await page.locator(LAYERS).first().waitFor()
  for (let index = (await items.count()) - 1; index >= 0; index--) {
    if ((await items.count()) === 0) await button.click()
    await items.first().waitFor()
    const item = items.nth(index).and(page.locator(PRESSABLE))
    if ((await item.count()) === 0) continue
    const isDowTheory = (await item.textContent())?.includes('Dow theory')
    await press(item)
    // Its introduction comes with its code, and would open over the next item.
    if (isDowTheory) await page.locator('.dow-onboarding').waitFor()
    await closeLayers(page)
  }
}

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

async function closeLayers(page: Page): Promise<void> {
  // A dialog whose code is still loading would open over the next button.
  await expect.poll(() => page.locator('.ks-loading-fallback').count()).toBe(0)
  await expect
    .poll(async () => {
      const layers = await page.locator(LAYERS).allTextContents()
      if (layers.length > 0) await page.keyboard.press('Escape')
      return layers
    })
    .toEqual([])
  await page.evaluate(() => document.fullscreenElement && document.exitFullscreen())
}
