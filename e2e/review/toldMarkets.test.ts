/*
 * Opens the review of a past Thursday, whose work has been stored beforehand, and then goes
 * through the other markets one after another. Both parts use the same window and the same goTo,
 * which puts the day or the market in front of the name of the step, so that equal steps get
 * different labels.
 */
import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { furnishReview, watched, writeWorkflow } from './furnishReview.ts'

const THURSDAY = '2026-03-05'
/**
 * One stock is both kept and planned, one is kept without a plan, and one is dropped, so the past
 * day has a case of each.
 */
const THURSDAYS_WORK = {
  watchItems: [
    watched('600869.SH', 'kept', 'dragon', { note: 'Its seats are known' }),
    watched('600554.SH', 'kept', 'sector', { sourceLabel: '计算机' }),
    watched('600603.SH', 'dropped', 'manual'),
  ],
  battlePlanItems: [
    { symbol: '600869.SH', name: 'Yansong', market: 'SH', order: 0, stance: 'probe', priceLevel: '22' },
  ],
  sectorMarks: { '881102.TI': 'focus' },
  marketChecks: { breadth: true },
  battleMemo: 'Sell into strength.',
}

test('the reviews of other markets, and that of a past day, tell what is written down of them', async () => {
  const { page, hear, press } = await openAccustomed('e2e/review/toldMarkets.txt', async (account) => {
    await furnishReview(account)
    await writeWorkflow(account, THURSDAY, THURSDAYS_WORK)
  })
  const review = page.locator('#review-floating-window')
  const step = review.locator('.review-step')
  const goTo = (day: string, name: string) =>
    press(`${day} > ${name}`, review.locator('.review-nav__stop', { hasText: name }))

  await page.locator('[data-row="review"]').click()
  await review.getByRole('radio', { name: 'Steps' }).click()
  // Playwright fills a date field with the form year-month-day, so the constant serves both here
  // and for storing the work.
  await review.getByLabel('Date of the review').fill(THURSDAY)
  await hear('Thursday')
  for (const name of ['Dragon-Tiger', 'News', 'Battle plan', 'Holdings']) await goTo('Thursday', name)
  // Places are counted from 0, so these are the first, second and fifth sections that can be
  // opened.
  for (const index of [0, 1, 4]) await press(`Thursday > Holdings > ${index}`, step.locator('summary').nth(index))
  await step.locator('summary', { hasText: 'Lanchuan' }).click()
  await press('Thursday > dock', review.locator('.watch-dock li button').first())
  await press('Thursday > dock > to the stocks', page.getByRole('button', { name: 'To the stocks' }))

  for (const market of ['Hong Kong', 'United States', 'Global']) {
    await press(market, review.getByRole('tab', { name: market }))
    // Its prices are those of markets that never close.
    if (market === 'Global') continue
    await goTo(market, 'Market')
    await goTo(market, 'Sectors')
    await press(`${market} > second`, step.locator('.sector-list button').nth(1))
    await press(`${market} > watched`, step.locator('.watchable__button').nth(1))
    await press(`${market} > Concepts`, step.getByRole('radio', { name: 'Concepts' }))
    // The first button of the last list on the page. It is looked up at each press, so the second
    // press takes whichever sector stands there by then.
    const weakest = step.locator('.sector-list').last().locator('button').first()
    for (const time of ['weakest', 'weakest again']) await press(`${market} > ${time}`, weakest)
    await goTo(market, 'Stocks')
    await press(`${market} > rules`, step.getByRole('button', { name: 'Rules' }))
    // The rules are closed before the next step is chosen, as an open dialog can keep clicks from
    // reaching the navigation.
    await page.keyboard.press('Escape')
    await goTo(market, 'Battle plan')
    await goTo(market, 'Holdings')
  }
})
