/*
 * Checks that a choice made in a panel's list survives a switch to another panel, while a day
 * picked by hand gives way once a newer day's lists are out. Each entry of `CHOICES` says how to
 * reach one option. The test makes all these choices first, then moves the stage's clock on by a
 * day, and reaches each option again the same way to see that it is still chosen.
 */
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { openWorkbench } from './openWorkbench.ts'

/** On a Wednesday, after all lists of the day have come out. */
const EVENING = Date.parse('2026-12-16T20:00:00+08:00')

interface Choice {
  row: string
  /** Leads from the panel's first screen to the list. */
  way?: (page: Page) => Locator
  option: (page: Page) => Locator
}

const review = (page: Page) => page.locator('#review-floating-window')
/**
 * Takes the name first and the page later, so that the result fits `way`.
 */
const stepOf = (name: string) => (page: Page) => review(page).locator('.review-nav__stop', { hasText: name })
const CHOICES: Choice[] = [
  { row: 'news', option: (page) => page.locator('.news').getByRole('tab', { name: 'Global' }) },
  {
    row: 'market',
    way: (page) => page.getByRole('tab', { name: 'Flow' }),
    option: (page) => page.locator('.order-flow').getByRole('radio', { name: 'Trades' }),
  },
  { row: 'review', way: stepOf('Sectors'), option: (page) => review(page).getByRole('radio', { name: '5D' }) },
  {
    row: 'review',
    way: stepOf('News'),
    option: (page) => review(page).getByRole('button', { name: 'Policy', exact: true }),
  },
]

test('lists keep what was chosen while another panel shows, and the lists of a day go on to the newest', async () => {
  const stage = await OwnStage.open({ timeMs: EVENING })
  const page = await openWorkbench('/', {}, (path, options) => stage.openProduct(path, options))
  const press = (row: string) => page.locator(`[data-row="${row}"]`).click()
  const isChosen = async (option: Locator) => {
    const states = ['aria-selected', 'aria-checked', 'aria-pressed'].map((state) => option.getAttribute(state))
    // A native radio holds its state in a property and not in an attribute, so `isChecked` is
    // asked when none of the three says "true".
    return (await Promise.all(states)).includes('true') || option.isChecked()
  }
  const open = async ({ row, way, option }: Choice) => {
    await press(row)
    if (row === 'review') await review(page).getByRole('radio', { name: 'Steps' }).click()
    // Without a `way`, as for the news, the optional call skips the click as well.
    await way?.(page).click()
    return option(page)
  }
  const leave = async ({ row }: Choice) => {
    if (row === 'review') await review(page).getByRole('button', { name: 'Close the review' }).click()
    await press('watchlist')
  }
  const day = page.getByRole('combobox', { name: 'Trading day' })

  for (const choice of CHOICES) {
    await (await open(choice)).click()
    await leave(choice)
  }
  await press('auction')
  await expect.poll(() => day.inputValue()).toBe('2026-12-16')
  // Two days before the newest, so a list that fell back to 2026-12-16 on reopening would be
  // noticed.
  await day.selectOption('2026-12-14')
  await press('watchlist')
  await press('auction')
  await expect.poll(() => day.inputValue()).toBe('2026-12-14')

  await stage.setTime(EVENING + DAY_MS)
  // The page is never hidden here, so the event that a return to the tab would cause is sent by
  // hand.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect.poll(() => day.inputValue()).toBe('2026-12-17')
  await press('watchlist')
  for (const choice of CHOICES) {
    const option = await open(choice)
    await expect.poll(() => isChosen(option), { message: String(option) }).toBe(true)
    await leave(choice)
  }
})
