/*
 * Does things in the Sectors, News and Stocks steps, takes them back and does them again, and ends
 * by going on to the Battle plan with too many stocks. The work is mostly handed to walk as an
 * object of labels and actions. Such string keys keep the order they are written in, and that
 * order matters, because many an action reverts or builds on one above it. The actions are
 * functions, so nothing runs while the object is being built.
 */
import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { furnishReview } from './furnishReview.ts'

test('what is taken back, corrected and done twice in the steps of a review tells what is written down of it', async () => {
  const { page, press, walk } = await openAccustomed('e2e/review/toldAgain.txt', furnishReview)
  const review = page.locator('#review-floating-window')
  const step = review.locator('.review-step')
  const dialog = page.getByRole('dialog').last()
  const goTo = (name: string) => review.locator('.review-nav__stop', { hasText: name }).click()
  // With a plain string the whole name must match, so "Ignore" doesn't also find "No longer
  // ignore". Playwright disregards exact for a regular expression, which is how the Junlin buttons
  // are found by the start of their names.
  const button = (name: string | RegExp) => review.getByRole('button', { name, exact: true })

  await page.locator('[data-row="review"]').click()
  await review.getByRole('radio', { name: 'Steps' }).click()
  await goTo('Sectors')
  await step.getByRole('radio', { name: 'Rotation' }).click()
  const leaders = step.locator('.rotation section').last().getByRole('button')
  await walk('Rotation', {
    // By place the clicks are second, fifth, fifth, second: one is followed, another too, the
    // other is let go, and the first is clicked once more.
    followed: () => leaders.nth(1).click(),
    'another followed': () => leaders.nth(4).click(),
    'no longer followed': () => leaders.nth(4).click(),
    'followed again': () => leaders.nth(1).click(),
    'its stocks': () => button('Show its stocks').click(),
    'the second gainer': async () => {
      // The sector list is looked for after the view has changed from Rotation to Momentum; both
      // clicks share one label.
      await step.getByRole('radio', { name: 'Momentum' }).click()
      await step.locator('.sector-list button').nth(1).click()
    },
    'key sector': () => button('Key sector').click(),
    'no key sector': () => button('Key sector').click(),
    'on the watchlist': () => step.getByRole('button', { name: 'Add to watchlist' }).nth(1).click(),
    'off the watchlist': () => step.getByRole('button', { name: 'Remove from watchlist' }).first().click(),
  })

  await goTo('News')
  const plan = step.locator('.news-row__plan')
  await walk('News', {
    // The second, the fourth and again the second, so one plan is left when another is taken back.
    planned: () => plan.nth(1).click(),
    'another planned': () => plan.nth(3).click(),
    'the first no longer': () => plan.nth(1).click(),
    ignored: () => button('Ignore').click(),
    'no longer ignored': () => button('No longer ignore').click(),
    'another chosen': () => step.locator('.news-row > :first-child').nth(3).click(),
    'hidden by a filter': () => button('Policy').click(),
    'its concept': () => step.locator('.news-topic button').last().click(),
  })

  await goTo('Stocks')
  const range = (name: string) => dialog.getByLabel(name).first()
  // Fill leaves the focus in the field it has filled. The three clicks on the P/B field are there
  // to move it away, so that an emptied limit, 5000 and the date in 1980 are each left behind as a
  // finished entry.
  await walk('Stocks', {
    kept: () => button(/^Keep Junlin/).click(),
    'no longer kept': () => button(/^No longer keep Junlin/).click(),
    rules: () => button('Rules').click(),
    short: () => dialog.getByRole('radio', { name: 'Short' }).click(),
    hourly: () => range('Votes on').selectOption({ index: 1 }),
    'no limit on a figure': () => range('P/E up to').fill(''),
    'its usual limit': () => range('P/B up to').click(),
    'too large a figure': () => range('Change from, %').fill('5000'),
    'the largest there is': () => range('P/B up to').click(),
    'no figure': () => range('Change from, %').fill(''),
    'a date': () => range('Listed from').fill('2015-01-05'),
    'too early a date': () => range('Listed from').fill('1980-01-05'),
    'the date before': () => range('P/B up to').click(),
  })
  for (const name of ['Calm', 'Bold', 'Slow']) {
    await dialog.getByLabel('Name', { exact: true }).fill(name)
    // Enter goes to whatever has the focus, which is the name field just filled.
    await page.keyboard.press('Enter')
    // Waiting for the button of the saved name keeps the next name from being typed before this
    // one is stored, and makes sure that Bold is there to be deleted.
    await dialog.getByRole('button', { name, exact: true }).waitFor()
  }
  await press('Stocks > rules of one name less', dialog.getByRole('button', { name: 'Delete the rules Bold' }))
  await dialog.getByRole('button', { name: 'Reset' }).click()
  await dialog.getByRole('button', { name: 'Done' }).click()
  await button('Add').click()
  await walk('Stocks', {
    'found by a word': () => dialog.getByLabel('Search this market').fill('600533'),
    'the first added': () => page.keyboard.press('Enter'),
    'added again': () => page.keyboard.press('Enter'),
    'nothing found': () => dialog.getByLabel('Search this market').fill('qqqq'),
    'the watchlist again': () => dialog.getByLabel('Search this market').fill(''),
    'all of it': () => dialog.getByRole('button', { name: 'Add all' }).click(),
  })
  await page.keyboard.press('Escape')
  // Add all has made the list long, so the plan is tried first while there are too many stocks,
  // and only then is the list cut to 8.
  await walk('Stocks', {
    'too many for the plan': () => goTo('Battle plan'),
    'few enough': () => button('Keep the best 8').click(),
  })
})
