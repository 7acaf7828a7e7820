/*
 * Follows the buttons of the first steps and checks that each one lands on the section it speaks
 * of. The table pairs a button's name with a wait for something that section shows, and one loop
 * runs through it in both frames. A wrong section fails by the timeout of its wait.
 */
import type { Page } from 'playwright'
import { test } from 'vitest'
import { PHONE } from '#e2e/harness/openPage.ts'
import { openWorkbench, pressRow } from './openWorkbench.ts'

/** By the first step that asks for a tab, what only the section shows that the tab's name stands for. */
const SECTIONS: Record<string, (page: Page) => Promise<void>> = {
  'See the Dragon-Tiger list': (page) => page.getByRole('radio', { name: 'Dragon-Tiger', checked: true }).waitFor(),
  'Open the order flow': (page) => page.getByRole('tab', { name: 'Flow', selected: true }).waitFor(),
  'Look at the market': (page) => page.locator('.market-tab, .market-view').first().waitFor(),
  'Create an alert': (page) => page.getByRole('button', { name: 'New alert' }).first().waitFor(),
  'Ask the Agent': (page) => page.locator('.agent-panel textarea').waitFor(),
  'Add to the watchlist': (page) => page.locator('.watchlist').waitFor(),
}

test.each([
  { frame: 'the workbench', options: {} },
  { frame: 'a phone', options: PHONE },
])('in $frame, each tab that another screen asks for opens on the section that was meant', async ({ options }) => {
  const page = await openWorkbench('/', options)
  // Puts the auction screen on US first, so that the steps have a choice made earlier to get past.
  await pressRow(page, 'auction')
  await page.getByRole('radio', { name: 'US', exact: true }).click()
  for (const [step, isShown] of Object.entries(SECTIONS)) {
    await pressRow(page, 'help')
    await page.getByRole('menuitem', { name: 'First steps' }).click()
    await page.getByRole('dialog', { name: 'First steps' }).getByRole('button', { name: step }).click()
    await isShown(page)
    // Closes what the step may have left open, since the next round starts from the help row
    // again.
    await page.keyboard.press('Escape')
  }
})
