import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { furnishReview } from './furnishReview.ts'

test('the reviews of other markets, and that of a past day, tell what is written down of them', async () => {
  const { page, hear, press } = await openAccustomed('e2e/review/toldMarkets.txt', furnishReview)
  const review = page.locator('#review-floating-window')
  const step = review.locator('.review-step')
  const goTo = (day: string, name: string) =>
    press(`${day} > ${name}`, review.locator('.review-nav__stop', { hasText: name }))

  await page.locator('[data-row="review"]').click()
  await review.getByRole('radio', { name: 'Steps' }).click()
  await review.getByLabel('Date of the review').fill('2026-03-05')
  await hear('Thursday')
  for (const name of ['Dragon-Tiger', 'News', 'Battle plan', 'Holdings']) await goTo('Thursday', name)
  for (const index of [0, 1, 4]) await press(`Thursday > Holdings > ${index}`, step.locator('summary').nth(index))

  for (const market of ['Hong Kong', 'United States', 'Global']) {
    await press(market, review.getByRole('tab', { name: market }))
    // Its prices are those of markets that never close.
    if (market === 'Global') continue
    await goTo(market, 'Market')
    await goTo(market, 'Sectors')
    await press(`${market} > second`, step.locator('.sector-list button').nth(1))
    await press(`${market} > watched`, step.locator('.watchable__button').nth(1))
    await press(`${market} > Concepts`, step.getByRole('radio', { name: 'Concepts' }))
    await press(`${market} > weakest`, step.locator('.sector-list').last().locator('button').first())
    await goTo(market, 'Stocks')
    await press(`${market} > rules`, step.getByRole('button', { name: 'Rules' }))
    await page.keyboard.press('Escape')
    await goTo(market, 'Battle plan')
    await goTo(market, 'Holdings')
  }
})
