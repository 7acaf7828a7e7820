/*
 * Follows one evening of the review from its figures to a finished plan and looks at that plan
 * again a day later. The figures first change to the new day while the window is open. Sectors,
 * news and the Dragon-Tiger list are then worked through, and what is followed there must turn up
 * in the battle plan. The stage's clock drives it all, and the steps share one page, so each
 * relies on the choices made before it.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'

const EVENING = Date.parse('2026-12-16T18:50:00+08:00')

const review = (page: Page) => page.locator('#review-floating-window')
const stepOf = (page: Page, name: string) => review(page).locator('.review-nav__stop', { hasText: name })
const planRows = (page: Page) => review(page).locator('.plan-row')

/** Orders the stocks of the second board by their change, both ways, and follows the last day's third through the days. */
async function lookAtSectors(page: Page): Promise<void> {
  await stepOf(page, 'Sectors').click()
  const board = review(page).locator('.sector-list button').nth(1)
  // The sectors have Chinese names until the catalogue has come.
  await expect.poll(() => board.innerText()).not.toMatch(/\p{Script=Han}/u)
  await board.click()
  const name = await board.locator('span[lang], span > span').first().innerText()
  await review(page).locator('.sector-pane h4', { hasText: name }).waitFor()
  const changes = async () => {
    const texts = await review(page).locator('.sector-stocks .watchable__change').allInnerTexts()
    // The page writes a negative change with a true minus sign, which parseFloat would answer with
    // NaN. '−1.25%' becomes '-1.25%' and then -1.25.
    return texts.map((text) => Number.parseFloat(text.replace('−', '-')))
  }
  // The first press must sort downwards and the second upwards.
  for (const sign of [1, -1]) {
    await review(page).getByRole('button', { name: 'Sort by Change' }).click()
    const isSorted = async () => {
      const shown = await changes()
      // Compares each change with the one before it; equal neighbours pass. For 3, 1, -2 and sign
      // 1 the differences are 2 and 3, so the list is sorted. More than one row is asked for,
      // since `every` is true of an empty list.
      return shown.length > 1 && shown.every((change, index) => index === 0 || sign * (shown[index - 1]! - change) >= 0)
    }
    await expect.poll(isSorted).toBe(true)
  }

  await review(page).getByRole('radio', { name: 'Rotation' }).click()
  const leader = review(page).locator('.rotation section').last().locator('button').nth(2)
  await leader.click()
  const followed = await review(page).locator('.rotation-focus strong').innerText()
  // The button holds more than the name, so it is enough that the name occurs in it.
  expect(await leader.innerText()).toContain(followed)
  await review(page).getByRole('button', { name: 'Show its stocks' }).click()
  await review(page).locator('.sector-pane h4', { hasText: followed }).waitFor()
}

/** Follows the second piece of news in the plan, and returns its title. */
async function planNews(page: Page): Promise<string> {
  await stepOf(page, 'News').click()
  const rows = review(page).locator('.news-row')
  const title = await rows.nth(1).locator('button > span').first().innerText()
  await rows.nth(1).getByRole('button', { name: 'Follow in the plan' }).click()
  await review(page).locator('.news-filters').getByRole('button', { name: 'In the plan' }).click()
  // The list must shrink to exactly one row, the one with this title. It is polled because the
  // filter takes effect after the press.
  await expect.poll(() => rows.allInnerTexts()).toEqual([expect.stringContaining(title)])
  return title
}

test('an evening ends in a plan, which stands as it was sealed on the next one', async () => {
  const stage = await OwnStage.open({ timeMs: EVENING })
  const page = await openWorkbench('/', {}, (path, options) => stage.openProduct(path, options))
  await page.locator('[data-row="review"]').click()
  await review(page).getByRole('radio', { name: 'Steps' }).click()
  await review(page).getByText('Figures of 2026-12-15').waitFor()
  // Moves the clock from 18:50 to 19:10. The open page must go over to the figures of the 16th
  // without being loaded again.
  await stage.setTime(EVENING + 20 * MINUTE_MS)
  await review(page).getByText('Figures of 2026-12-16').waitFor()

  const flow = review(page).locator('.fund-flow')
  const newest = flow.locator('.fund-flow__plot span[title^="2026-12-16"]')
  // The newest bar's title must join its date to the same figure that stands in bold above the
  // plot.
  expect(await newest.getAttribute('title')).toBe(`2026-12-16 ${await flow.locator('strong').innerText()}`)
  await lookAtSectors(page)
  const news = await planNews(page)
  await stepOf(page, 'Dragon-Tiger').click()
  // Two stocks are picked here, and these are the two rows that the plan must have.
  for (const index of [0, 1]) await review(page).locator('.watchable__button').nth(index).click()
  await stepOf(page, 'Battle plan').click()
  await expect.poll(() => planRows(page).count()).toBe(2)
  await review(page).locator('.review-side').getByText(news).waitFor()
  // Takes the last stock out and fetches it back from among the dropped ones, after which there
  // are two rows again.
  await planRows(page).last().getByRole('button', { name: 'out of the plan' }).click()
  await review(page).locator('.battle-plan__dropped button').click()
  await expect.poll(() => planRows(page).count()).toBe(2)
  await planRows(page).first().getByRole('button', { name: 'Core' }).click()
  await planRows(page).first().getByPlaceholder('Price').fill('86.5')
  // The wait begins before the press, as a download that started earlier would go unnoticed. It is
  // awaited afterwards.
  const poster = page.waitForEvent('download')
  await review(page).getByRole('button', { name: 'Save as a picture' }).click()
  expect((await poster).suggestedFilename()).toBe('kestrune-share-poster-2026-12-16.png')
  const sealed = 'Core · Price 86.5'
  await planRows(page).first().getByText(sealed).waitFor()

  // 25 hours after 18:50 it is 19:50 on the 17th, so the review has to be set back to the 16th by
  // its date field. The reload makes sure that the plan comes from what was stored, not from the
  // page's memory.
  await stage.setTime(EVENING + 25 * HOUR_MS)
  await page.reload()
  await page.locator('[data-row="review"]').click()
  await review(page).getByLabel('Date of the review').fill('2026-12-16')
  await stepOf(page, 'Battle plan').click()
  await planRows(page).first().getByText(sealed).waitFor()
  expect(await planRows(page).count()).toBe(2)
})
