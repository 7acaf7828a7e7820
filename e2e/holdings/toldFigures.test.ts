import type { Locator } from 'playwright'
import { expect, test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { furnishLedger } from './furnishLedger.ts'

test('the table of all figures tells what is written down of it', async () => {
  const { page, hear, press } = await openAccustomed('e2e/holdings/toldFigures.txt', furnishLedger)
  await page.getByRole('tab', { name: 'Holdings' }).click()
  await page.getByRole('button', { name: 'Show all figures' }).click()
  const panel = page.locator('.holdings-panel')
  const pressNamed = async (screen: string, button: Locator) => press(`${screen} > ${await button.innerText()}`, button)
  // Prices arrive one after the other, and those of the finished holdings last.
  await panel.locator('.sector-bar').waitFor()
  await expect.poll(() => panel.getByText(/^(--|—)$/).count()).toBe(0)
  await hear('figures')
  for (const column of await panel.locator('[aria-sort] button').all()) {
    for (const time of ['first', 'again']) await pressNamed(`figures > ${time}`, column)
  }
  const sectors = panel.locator('.sector-bar button')
  for (const [step, index] of [0, 2, 2].entries()) await pressNamed(`figures > sector ${step + 1}`, sectors.nth(index))
  await pressNamed('figures', panel.getByRole('button', { name: /^Show more/ }))
  const lists = panel.getByLabel('Other holdings').getByRole('button')
  for (const [step, index] of [0, 1, 1].entries()) await pressNamed(`figures > list ${step + 1}`, lists.nth(index))
  for (const currency of await panel.getByLabel('Currency').getByRole('button').all()) {
    await pressNamed('figures > currency', currency)
  }
  await pressNamed('figures > clear', panel.getByRole('button', { name: 'Clear the ledger' }))
  await page.getByRole('dialog').getByRole('button', { name: 'Clear ledger' }).click()
  await hear('figures > cleared')
})
