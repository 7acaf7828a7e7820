// Finds the frame's buttons and menu items without knowing their texts, so that a new row is found without further work.
import type { Locator, Page } from 'playwright'
import { expect } from 'vitest'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'

/** A window that is put aside stays in the page. */
export const LAYERS = '[role="dialog"]:not([hidden]), [role="alertdialog"], [role="menu"]'
/** A phone's page that was turned for the chart. */
const TURNED = '[data-forced-landscape]'
const BARS = '.title-bar, .top-toolbar, .rail, .status-bar, .narrow-header, .bottom-bar'
const PRESSABLE =
  ':not(:disabled, [aria-disabled="true"], [aria-current="true"], [aria-current="page"], [role="menuitemradio"][aria-checked="true"])'
const MENU_ITEMS = '[role^="menuitem"]:not(.timeframe-menu__pin, [data-beside-item])'
/** What some items open comes with its code, and would otherwise open over the next item. */
const LATE_SCREENS: [item: RegExp, screen: string][] = [
  [/Dow theory|道氏|ダウ理論|다우 이론/, '.dow-onboarding'],
  [/Training|训练|訓練|トレーニング|트레이닝/, '.training-lobby__body'],
]

/**
 * Yields the buttons that can be pressed, last first, and tidies up after each. A button is found by a number written on
 * it, since its position changes whenever another comes or goes. The data source's button is left out: it stands only
 * while a probe has failed, as one does on a busy machine.
 */
export async function* eachBarButton(page: Page, bars = BARS): AsyncGenerator<Locator> {
  const count = await page
    .locator(bars)
    .locator('button:not([aria-label^="Market data"])')
    .evaluateAll((buttons) => buttons.map((button, index) => button.setAttribute('data-number', String(index))).length)
  for (let index = count - 1; index >= 0; index--) {
    const button = page.locator(bars).locator(`[data-number="${index}"]${PRESSABLE}`)
    if ((await button.count()) === 0) continue
    // The button that resets the view needs something to reset.
    await page.evaluate(() => hostedChart.controller.zoomByDelta(2))
    yield button
    await closeLayers(page)
    await page.evaluate(() => {
      // A replay refuses the intraday view.
      workspaceState().setReplayMode(false)
      workspaceState().setChartLayout({ rows: 1, cols: 1 })
      workspaceState().setTimeframe('1d')
    })
    await waitForSeries(page)
  }
}

/**
 * Yields the items of the menu that the button has opened, last first, for the caller to press. It closes what an item
 * opened, and opens the menu again. `kind` is a selector that narrows the items.
 */
export async function* eachMenuItem(button: Locator, kind = ''): AsyncGenerator<Locator> {
  const page = button.page()
  const items = page.locator(MENU_ITEMS + kind)
  await page.locator(LAYERS).first().waitFor()
  for (let index = (await items.count()) - 1; index >= 0; index--) {
    if ((await items.count()) === 0) await button.click()
    await items.first().waitFor()
    const item = items.nth(index).and(page.locator(PRESSABLE))
    if ((await item.count()) === 0) continue
    const text = (await item.textContent()) ?? ''
    const late = LATE_SCREENS.find(([name]) => name.test(text))
    yield item
    if (late) await page.locator(late[1]).waitFor()
    await closeLayers(page)
  }
}

/** Presses the control, and waits until something has opened or changed. */
export async function press(control: Locator): Promise<void> {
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
  return page.evaluate(
    ([layers, turned]) => {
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
        location.pathname,
        !!document.querySelector(turned),
        !!document.querySelector('.dock--bottom'),
        !!document.querySelector('.first-minute'),
        [...document.querySelectorAll('.ks-toast--success')].map((toast) => toast.textContent),
      ]
      return JSON.stringify([workspace, opened.length, view, tool, page])
    },
    [LAYERS, TURNED] as const,
  )
}

export async function closeLayers(page: Page): Promise<void> {
  if ((await page.locator(TURNED).count()) > 0) await page.goBack()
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
  // On a phone a button may have opened another page.
  const chartTab = page.locator('.m2-tabbar > :nth-child(2)')
  if ((await chartTab.count()) > 0) await chartTab.click()
}
