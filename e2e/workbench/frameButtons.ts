// Finds the frame's buttons and menu items without knowing their texts, so that a new row is found without further work.
import type { Locator, Page } from 'playwright'
import { expect } from 'vitest'

export const LAYERS = '[role="dialog"], [role="alertdialog"], [role="menu"]'
const BARS = '.title-bar, .top-toolbar, .rail, .status-bar, .narrow-header, .bottom-bar'
const PRESSABLE =
  ':not(:disabled, [aria-disabled="true"], [aria-current="true"], [role="menuitemradio"][aria-checked="true"])'
const MENU_ITEMS = '[role^="menuitem"]:not(.timeframe-menu__pin, [data-beside-item])'
const DOW_THEORY = /Dow theory|道氏|ダウ理論|다우 이론/

/**
 * Yields the buttons that can be pressed, last first. Each is found by a number written on it, since its position
 * changes whenever another button comes or goes. The data source's button is left out: it stands only while a probe has
 * failed, as one does on a busy machine.
 */
export async function* eachBarButton(page: Page, bars = BARS): AsyncGenerator<Locator> {
  const count = await page
    .locator(bars)
    .locator('button:not([aria-label^="Market data"])')
    .evaluateAll((buttons) => buttons.map((button, index) => button.setAttribute('data-number', String(index))).length)
  for (let index = count - 1; index >= 0; index--) {
    const button = page.locator(bars).locator(`[data-number="${index}"]${PRESSABLE}`)
    if ((await button.count()) > 0) yield button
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
    const isDowTheory = DOW_THEORY.test((await item.textContent()) ?? '')
    yield item
    // Its introduction comes with its code, and would open over the next item.
    if (isDowTheory) await page.locator('.dow-onboarding').waitFor()
    await closeLayers(page)
  }
}

export async function closeLayers(page: Page): Promise<void> {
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
