/*
 * Follows a lesson from the education panel to the chart. On the desktop it searches the chart for
 * the lesson's pattern and selects a match; on a phone it starts a replay from the lesson and goes
 * back in the browser's history.
 */
import { expect, test } from 'vitest'
import { openProduct, PHONE, photograph } from '#e2e/harness/openPage.ts'
import { openChart } from '#e2e/liveChart/openChart.ts'

test('a lesson finds its pattern on the chart', async () => {
  // The panel can be used before there are bars, and would find nothing then.
  const page = await openChart('/', { account: undefined })
  await page.getByRole('button', { name: 'Education' }).click()
  await page.getByRole('button', { name: /^Engulfing/ }).click()
  await page.getByRole('img', { name: 'Engulfing' }).waitFor()
  await page.getByRole('button', { name: 'Find it on this chart' }).click()
  const matches = page.getByTitle('Show it on the chart')
  await expect.poll(() => matches.count()).toBeGreaterThan(0)
  await matches.first().click()
  // The first match has to be marked as the current one, which shows that the click was taken up.
  await expect.poll(() => matches.first().getAttribute('aria-current')).toBe('true')
  await photograph(page, 'education')
})

test('on a phone, a lesson on the replay leads to the chart, and back to itself', async () => {
  const page = await openProduct('/me', { language: 'en', ...PHONE })
  await page.getByRole('button', { name: 'Education' }).click()
  await page.getByRole('radio', { name: 'Getting started' }).click()
  const lesson = page.getByRole('button', { name: /^Replaying the past/ })
  await lesson.click()
  await page.getByRole('button', { name: 'Start a replay' }).click()
  await page.getByText('Choose the bar to start from').waitFor()
  await page.goBack()
  // Both locators must match the same button, so this ends only when that very lesson stands open.
  await lesson.and(page.locator('[aria-expanded="true"]')).waitFor()
})
