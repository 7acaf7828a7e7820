/*
 * Drives one review in the floating window from the Market step through Sectors, Dragon-Tiger,
 * News and Stocks to the Battle plan and the dock. A step usually goes through press, with a label
 * and the locator to act on; where the action is a select or needs a wait, Playwright acts first
 * and hear then gets the label alone. Everything happens on one page, so a press starts from what
 * the earlier ones left behind and the order can't be changed freely.
 */
import type { Locator } from 'playwright'
import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { furnishReview } from './furnishReview.ts'

test('the steps of a review tell what is written down of them', async () => {
  const { page, hear, press } = await openAccustomed('e2e/review/told.txt', furnishReview)
  const review = page.locator('#review-floating-window')
  // Locators are looked up when they are used, not here, so this one follows whichever step is on
  // show and can be declared before the window is open.
  const step = review.locator('.review-step')
  // The last dialog in the document at the moment of use, which lets one constant serve the rules,
  // the adding of stocks and the questions before a removal.
  const dialog = page.getByRole('dialog').last()
  const pressAll = async (screen: string, buttons: Locator) => {
    // The count is read anew in every round, since a press may redraw the buttons. With three of
    // them the indexes 0, 1 and 2 are pressed and the loop ends at 3.
    for (let index = 0; index < (await buttons.count()); index++) {
      // The text is awaited before press is called, so the label is what the button said before it
      // was pressed.
      await press(`${screen} > ${await buttons.nth(index).innerText()}`, buttons.nth(index))
    }
  }
  const goTo = (name: string) => press(name, review.locator('.review-nav__stop', { hasText: name }))

  await page.locator('[data-row="review"]').click()
  await press('Market', review.getByRole('radio', { name: 'Steps' }))
  await press('Market > score', review.getByText('How the 0 to 100 is made'))
  await press('Market > check', review.getByText('Does the breadth support the index?'))

  await goTo('Sectors')
  await pressAll('Sectors > 1D', step.getByRole('radio'))
  await press('Sectors > Industries', step.getByRole('radio', { name: 'Industries' }))
  await press('Sectors > Ranking', step.getByRole('radio', { name: 'Ranking' }))
  await press('Sectors > second', step.locator('.sector-list button').nth(1))
  // The whole row is gone through twice: with sorts A and B the order is A, B, A, B, so a sort is
  // pressed again after the others have been, not twice in a row.
  for (const time of ['first', 'again']) await pressAll(`Sectors > ${time}`, step.locator('.sector-pane__sorts button'))
  await press('Sectors > focus', step.getByRole('button', { name: 'Key sector' }))
  await press('Sectors > first', step.locator('.sector-list button').first())
  await press('Sectors > news', step.locator('.sector-news summary'))
  await press('Sectors > watched', step.locator('.watchable__button').nth(2))

  await goTo('Dragon-Tiger')
  await press('Dragon-Tiger > watched', step.locator('.watchable__button').nth(3))

  await goTo('News')
  await press('News > planned', step.locator('.news-row__plan').nth(1))
  await press('News > second', step.locator('.news-row > :first-child').nth(2))
  await press('News > ignored', step.getByRole('button', { name: 'Ignore' }))
  await pressAll('News', step.locator('.news-filters button'))

  // Clicked directly instead of through goTo, so that hear is called only after the wait below has
  // ended.
  await review.locator('.review-nav__stop', { hasText: 'Stocks' }).click()
  // The list shows before the votes that rank it.
  await step.getByRole('button', { name: /^Keep the best/, disabled: false }).waitFor()
  await hear('Stocks')
  // The exact match matters for Keep, which would otherwise also fit the button that starts with
  // "Keep the best".
  for (const name of ['Drop', 'Restore', 'Keep']) {
    await press(`Stocks > ${name}`, step.getByRole('button', { name, exact: true }).first())
  }
  await press('Stocks > rules', step.getByRole('button', { name: 'Rules' }))
  for (const [name, choice] of [
    ['Stocks to keep', '5'],
    ['Board', 'STAR'],
    ['Price limit', 'Limit up'],
  ] as const) {
    // A label is matched by any part of it and without regard to case, so first() settles which
    // field is meant when a short name such as Board fits several.
    await dialog.getByLabel(name).first().selectOption({ label: choice })
    await hear(`Stocks > rules > ${name}`)
  }
  for (const name of ['Indicator votes', 'Main force', 'Warnings']) {
    await press(`Stocks > rules > ${name}`, dialog.getByText(name, { exact: true }))
  }
  // The rules are saved under the name that the button pressed two steps later bears. Reset comes
  // between, so that Tops is chosen from the reset rules and not from the very state it was saved
  // in.
  await dialog.getByLabel('Name', { exact: true }).fill('Tops')
  await press('Stocks > rules > saved', dialog.getByRole('button', { name: 'Save', exact: true }))
  await press('Stocks > rules > reset', dialog.getByRole('button', { name: 'Reset' }))
  await press('Stocks > rules > Tops', dialog.getByRole('button', { name: 'Tops', exact: true }))
  await press('Stocks > filtered', dialog.getByRole('button', { name: 'Done' }))
  await press('Stocks > best', step.getByRole('button', { name: /^Keep the best/ }))
  await press('Stocks > add', step.getByRole('button', { name: 'Add', exact: true }))
  await page.keyboard.press('Escape')

  await goTo('Battle plan')
  const row = review.locator('.plan-row')
  await press('Battle plan > journal', review.locator('.battle-plan__journal summary'))
  // Rows are taken by their place, counted from 0: this is the second row, and the one left out
  // below is the third.
  await press('Battle plan > stance', row.nth(1).getByRole('button', { name: 'Avoid' }))
  await press('Battle plan > cleared', review.getByRole('button', { name: /^Clear the plan/ }).first())
  await press('Battle plan > left out', row.nth(2).getByRole('button', { name: /out of the plan$/ }))
  await press('Battle plan > taken back', review.locator('.battle-plan__dropped button').first())

  const dock = review.locator('.watch-dock')
  await press('dock > second', dock.locator('li button').nth(1))
  await page.keyboard.press('Escape')
  await press('dock > more', dock.locator('.watch-dock__more'))
  await press('dock > more > second', page.getByRole('menuitem').nth(1))
  await press('dock > removed', dialog.getByRole('button', { name: 'Remove' }))
  await press('Battle plan > complete', review.getByRole('button', { name: 'Complete review' }))
  await press('Battle plan > reopened', review.getByRole('button', { name: 'Open again' }))
  // Two buttons have this name. The one in the dock opens the question and the one in the dialog
  // answers it, so each is looked up within its own container.
  await press('dock > all', dock.getByRole('button', { name: 'Remove all' }))
  await press('dock > none', dialog.getByRole('button', { name: 'Remove all' }))
})
