import type { Locator, Page } from 'playwright'
import { expect } from 'vitest'
import { openProduct, type PageOptions } from '#e2e/harness/openPage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { exposeCharts } from './grid.ts'

/** Opens the workbench in English, signed in unless `account` is undefined. `open` may be that of an `OwnStage`. */
export async function openWorkbench(path = '/', options: PageOptions = {}, open = openProduct): Promise<Page> {
  const prepare = async (page: Page) => {
    await page.addInitScript(exposeCharts)
    await options.prepare?.(page)
  }
  const page = await open(path, { language: 'en', account: 'fresh', ...options, prepare })
  await waitForSeries(page)
  // The frame comes after the first bars.
  await page.locator('.workbench [data-row], .chart-only__bar').first().waitFor()
  return page
}

/** Announces a new version until the page says so. It begins to listen some time after its first chart. */
export async function announceVersion(page: Page, text: string): Promise<void> {
  const announce = () => {
    const detail = { type: 'app:upgrade', payload: { platform: 'both', version: '99.0.0' } }
    dispatchEvent(new CustomEvent('ws:app-message', { detail }))
  }
  const prompt = page.locator('.update-prompt').getByText(text)
  await expect.poll(() => page.evaluate(announce).then(() => prompt.isVisible())).toBe(true)
}

export async function chooseFromMenu(page: Page, rowId: string, item: string | RegExp): Promise<void> {
  await page.locator(`[data-row="${rowId}"]`).click()
  await page.locator('[role^="menuitem"]').filter({ hasText: item }).first().click()
}

/** Presses a row's button, wherever the frame has it. A phone keeps some in the sheet "More" of its chart. */
export async function pressRow(page: Page, rowId: string): Promise<void> {
  // The frame comes after the first bars.
  await page.locator('[data-row]:visible, [data-guide-target="more-btn"]:visible').first().waitFor()
  const button = page.locator(`[data-row="${rowId}"]:visible`)
  if ((await button.count()) === 0) {
    if (!(await page.locator('[data-guide-target="more-btn"]').isVisible()))
      await page.locator('[data-row="chart"]').click()
    await page.locator('[data-guide-target="more-btn"]').click()
  }
  await button.click()
}

export function cellOf(page: Page, chartIndex: number): Locator {
  return page.locator('.chart-cell').nth(chartIndex)
}

/** Presses a button that asks for an instrument, and opens the first match. */
export async function pickInstrument(button: Locator, text: string): Promise<void> {
  const page = button.page()
  await button.click()
  await page.locator('.picker').getByRole('combobox').first().fill(text)
  await page
    .locator('.picker__layer:not([inert]) [role="listbox"][aria-busy="false"]')
    .getByRole('option')
    .first()
    .click()
  // After a pick for the main chart the picker stays open, for the next one.
  if (await page.locator('.picker').isVisible()) await page.keyboard.press('Escape')
}
