/*
 * Fills in, corrects and clears a battle plan, then works on the remark of a watched stock and on
 * the date of the review, and finally reloads the page. The account gets its watchlist groups
 * before the review is furnished, and the list of stocks is cut to 8 before the plan is opened.
 * Walks name the actions and run them in the order written, so a value is typed, kept and emptied
 * again on the same row.
 */
import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { furnishReview } from './furnishReview.ts'

/**
 * The id is the name itself. Ideas is the group that a stock is added to twice further down.
 */
const GROUPS = ['Banks', 'Ideas'].map((name) => ({ id: name, name, color: '#c62828' }))

test('what is taken back, corrected and done twice in a plan tells what is written down of it', async () => {
  const { page, hear, walk } = await openAccustomed('e2e/review/toldPlan.txt', async (account) => {
    await account.call(OPERATIONS_ROUTES.sync, {
      stores: { watchlistGroups: { data: GROUPS, baseServerUpdatedAt: 0 } },
    })
    await furnishReview(account)
  })
  const review = page.locator('#review-floating-window')
  const dialog = page.getByRole('dialog').last()
  const goTo = (name: string) => review.locator('.review-nav__stop', { hasText: name }).click()
  const button = (name: string | RegExp) => review.getByRole('button', { name, exact: true })

  await page.locator('[data-row="review"]').click()
  await review.getByRole('radio', { name: 'Steps' }).click()
  // The plan opens once few enough are left.
  await goTo('Stocks')
  await button('Keep the best 8').click()
  // The cut has to show in the count before the plan is asked for, or the move could come while
  // there are still too many stocks.
  await review.getByText(/^8 of/).waitFor()
  await goTo('Battle plan')
  const row = (name: string) => review.locator('.plan-row', { hasText: name })
  const decision = review.getByLabel('Decision · Yanhe Motors')
  // Typing and the key that ends it are separate entries: Enter keeps the price of 28 and later
  // the empty one, while Escape drops the condition. The keys go to the field that fill has left
  // focused, so nothing may be put between them.
  await walk('Battle plan', {
    'a plan that was only a condition': () => button('Clear the plan for Yanhe Motors').click(),
    'a price': () => row('Yanhe').getByPlaceholder('Price').fill('28'),
    'that is kept': () => page.keyboard.press('Enter'),
    'that is emptied': () => row('Yanhe').getByPlaceholder('Price').fill(''),
    'and stays empty': () => page.keyboard.press('Enter'),
    'a condition': () => row('Yanhe').getByPlaceholder('Condition').fill('On volume'),
    'that is dropped': () => page.keyboard.press('Escape'),
    decided: () => decision.selectOption('Exit'),
    // Option 0 stands for no decision, so this takes back the Exit chosen just before.
    undecided: () => decision.selectOption({ index: 0 }),
    complete: () => button('Complete review').click(),
    reopened: () => button('Open again').click(),
    'no memo': () => review.getByLabel('Memo').fill(''),
    'complete again': () => button('Complete review').click(),
    'its notes': () => review.locator('.battle-plan__journal summary').click(),
    'groups of the watchlist': () => button('Add to watchlist').click(),
    'into a group': () => page.getByRole('menuitem', { name: 'Ideas' }).click(),
    'into it again': async () => {
      // The menu is opened anew for the second time the stock goes into Ideas, and both clicks
      // share one label.
      await button('Add to watchlist').click()
      await page.getByRole('menuitem', { name: 'Ideas' }).click()
    },
    'its news': () => review.locator('.plan-row__news').first().click(),
  })

  const watched = review.locator('.watch-dock li button')
  const remark = dialog.getByLabel('Remark')
  await walk('dock', {
    opened: () => watched.first().click(),
    remark: async () => {
      await remark.fill('Too dear')
      await page.keyboard.press('Enter')
    },
    // The same button opens and closes the dialog, so an added or missing click here would turn
    // round what the later entries find.
    closed: () => watched.first().click(),
    'opened again': () => watched.first().click(),
    'without the remark': async () => {
      await remark.fill('')
      await page.keyboard.press('Enter')
    },
    'to the stocks': () => dialog.getByRole('button', { name: 'To the stocks' }).click(),
  })

  const date = review.getByLabel('Date of the review')
  await walk('date', {
    'in the future': () => date.fill('2027-01-04'),
    left: () => date.blur(),
    'by the keys': async () => {
      // The click on the heading takes the focus out of the date field, where an arrow key would
      // move within the date instead.
      await review.getByRole('heading', { name: 'Daily review' }).click()
      await page.keyboard.press('ArrowLeft')
    },
    'on to the plan': async () => {
      // The names in the list merely say where each press leads; it is their number that counts,
      // two presses of the right arrow.
      for (const _ of ['Stocks', 'the plan']) await page.keyboard.press('ArrowRight')
    },
  })
  // Reloading drops what the page held in memory. Steps isn't chosen again afterwards, so going to
  // the Battle plan relies on that view having been kept.
  await page.reload()
  await page.locator('[data-row="review"]').click()
  await hear('after a reload')
  await goTo('Battle plan')
  await hear('the plan after a reload')
})
