/*
 * Checks that writing from outside the review lands on the current day and the right market. The
 * review is first left on Hong Kong and closed, and the stage's clock then moves on by a day. A
 * decision made at a holding and a watch row written by the agent follow while it is closed.
 * Opened again, the review must show both under Mainland China.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { ask, openAgent } from '#e2e/agent/agentJourney.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { openModelServer } from '#local-services/operations/agent/modelServer.testing.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'

const EVENING = Date.parse('2026-12-16T19:30:00+08:00')

const review = (page: Page) => page.locator('#review-floating-window')

test('what is decided and written while the review is closed goes into today, not into what it showed last', async () => {
  // The model's address goes into the settings of the stage, so the model server has to be open
  // first.
  const model = await openModelServer()
  const settings = { KESTRUNE_MODEL_URL: model.url.href, KESTRUNE_MODEL_NAME: 'Oracle' }
  const stage = await OwnStage.open({ settings, timeMs: EVENING })
  const { page, panel } = await openAgent({}, (path, options) => stage.openProduct(path, options))
  await page.locator('[data-row="review"]').click()
  // Leaves another market as the last one shown, so that a write which followed the window would
  // end up in the wrong place.
  await review(page).getByRole('tab', { name: 'Hong Kong' }).click()
  await review(page).getByRole('button', { name: 'Close the review' }).click()
  // From here on, today is 17 December, while the closed review last showed the 16th.
  await stage.setTime(EVENING + DAY_MS)

  await page.locator('[data-row="watchlist"]').click()
  await page.getByRole('tab', { name: 'Holdings' }).click()
  await page.getByRole('button', { name: 'Add holding' }).click()
  await page.getByLabel('Search stocks and funds').fill('600519')
  await page.locator('.add-holding__row').first().click()
  await page.getByRole('textbox', { name: 'Quantity held' }).fill('100')
  await page.getByRole('textbox', { name: 'Cost per unit' }).fill('1400')
  await page.keyboard.press('Enter')
  await page.locator('.holding-row').last().hover()
  await page.getByRole('button', { name: 'Actions for' }).click()
  await page.getByRole('menuitem', { name: 'Decision and thesis' }).click()
  await page.getByLabel('Decision').selectOption('Reduce')
  await page.keyboard.press('Escape')

  await page.locator('[data-row="agent"]').click()
  const quote = 'watch 000001.SZ'
  const rows = [{ op: 'add_watch', instrument: '000001.SZ' }]
  // Lays down the model's turns before the question is asked: first a call of the tool with one
  // row, then the closing text. The quote is word for word the beginning of the question below.
  model.follow({ calls: [['update_review', { quote, rows }]] }, { text: 'Check it first.' })
  const answer = await ask(panel, `${quote} tomorrow`)
  await answer.getByRole('button', { name: 'Write 1 row' }).click()
  // The offer to undo shows that the row has been written, so the review isn't opened too early.
  await answer.getByRole('button', { name: 'Undo' }).waitFor()

  await page.locator('[data-row="review"]').click()
  await review(page).getByRole('tab', { name: 'Mainland China' }).click()
  await review(page).getByRole('radio', { name: 'Steps' }).click()
  // The row gave only a symbol, and the dock must show the stock's name.
  await review(page).locator('.watch-dock').getByText('Jingzhou Bank').waitFor()
  await review(page).locator('.review-nav__stop', { hasText: 'Battle plan' }).click()
  // The option was chosen by its label, 'Reduce', and what is read here is its value, 'reduce'.
  expect(await review(page).getByLabel('Decision').inputValue()).toBe('reduce')
})
