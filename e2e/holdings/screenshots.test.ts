import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { drawBrokerScreen, type BrokerScreen } from './brokerScreens.ts'

const SPIRITS = { name: '岚川酒业', code: '600519', quantity: 1100, cost: 72.259, price: 81.19 }
const BANK = { name: '澄岳银行', code: '600526', quantity: 2000, cost: 4.996, price: 4.27 }

/** A picture file, as a phone or a computer would take it. */
async function shoot(page: Page, screen: BrokerScreen) {
  const { width, html } = drawBrokerScreen(screen)
  const browser = page.context().browser()!
  const screenPage = await browser.newPage({ viewport: { width, height: 400 }, deviceScaleFactor: 2 })
  await screenPage.setContent(html)
  const buffer = await screenPage.screenshot({ fullPage: true })
  await screenPage.close()
  return { name: 'positions.png', mimeType: 'image/png', buffer }
}

async function choose(page: Page, files: Awaited<ReturnType<typeof shoot>>[]): Promise<void> {
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Read screenshots' }).first().click()
  await (await chooser).setFiles(files)
}

test('positions on a screenshot become holdings, and a later one never replaces recorded trades', async () => {
  const page = await openWorkbench()
  await page.getByRole('tab', { name: 'Holdings' }).click()
  await choose(page, [await shoot(page, { layout: 'list', language: 'zh', positions: [SPIRITS, BANK] })])
  await page.getByText('Recorded for').waitFor()
  const row = page.locator('.holding-row', { hasText: '1,100' })
  await row.waitFor()
  await photograph(page, 'holdings/recorded')

  await row.hover()
  await row.getByRole('button', { name: 'Actions for' }).click()
  await page.getByRole('menuitem', { name: 'Record sale' }).click()
  await page.getByRole('textbox', { name: 'Price' }).fill('80')
  await page.getByRole('textbox', { name: 'Quantity' }).fill('100')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Edit Sell' }).waitFor()
  await page.keyboard.press('Escape')
  await page.locator('.holding-row', { hasText: '1,000' }).waitFor()

  const grown = { ...SPIRITS, quantity: 1500 }
  await choose(page, [await shoot(page, { layout: 'table', language: 'en', isDark: true, positions: [grown] })])
  await page.getByText('Its recorded trades give another quantity').waitFor()
  expect(await page.locator('.holding-row', { hasText: '1,000' }).count()).toBe(1)
})
