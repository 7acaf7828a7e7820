/*
 * Plays one evening with the review's canvases in a real browser. A ready canvas is run and one of
 * its figures is traced to its source. Then a new canvas is put together from a range, a filter
 * and a question, and its run must give the count that the editor foretold. A second page of the
 * same account edits that canvas too, which brings up the conflict between two versions. At the
 * end the canvas is deleted and fetched back. Each part builds on what the one before left behind,
 * so their order matters.
 */
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { addHolding } from '#e2e/holdings/addHolding.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'

/** The day's data is complete from 19:30 on. */
const EVENING = Date.parse('2026-12-16T19:40:00+08:00')

const review = (page: Page) => page.locator('#review-floating-window')
const cardOf = (page: Page, name: string) => review(page).locator('.canvas-card', { hasText: name })
const blockOf = (page: Page, name: string) => review(page).locator('.canvas-block__body', { hasText: name })
/**
 * A string matches a part of the accessible name in either case, and the first match is pressed.
 * Where several buttons could fit, the scope has to be narrow enough.
 */
const press = (scope: Locator, name: string | RegExp) => scope.getByRole('button', { name }).first().click()

async function addBlock(page: Page, name: string): Promise<void> {
  await review(page).locator('.canvas-line__append').click()
  await page.locator('.block-picker button', { hasText: name }).click()
}

/** Each new block puts the focus into its first field. */
async function typeIntoBlock(page: Page, text: string): Promise<void> {
  // Waiting for the focus keeps the keys from going into the field that had it before.
  await review(page).locator('textarea:focus').waitFor()
  await page.keyboard.type(text)
}

test('an evening question is put together once, and its answer rests on figures that can be looked up', async () => {
  const stage = await OwnStage.open({ timeMs: EVENING })
  const account = await stage.registerAccount()
  // Both pages belong to the same account, which the conflict further down depends on.
  const open = () => openWorkbench('/', { account }, (path, options) => stage.openProduct(path, options))
  const page = await open()
  await addHolding(page, '600519')

  await page.locator('[data-row="review"]').click()
  await photograph(page, 'review/canvases')
  await press(cardOf(page, 'My holdings'), 'Run')
  // Figures in the answer that carry data-prov can tell where they come from. Hovering over the
  // first must bring up a tooltip with its source.
  const fact = review(page).locator('.canvas-answer [data-prov]').first()
  await fact.hover()
  await page.getByRole('tooltip').getByText('Source').waitFor()
  await photograph(page, 'review/canvas-holdings')
  await review(page).getByRole('tab', { name: 'All canvases' }).click()

  await press(review(page), '+ New')
  await typeIntoBlock(page, 'What do these stocks have in common?')
  await blockOf(page, '01').click()
  await press(review(page), 'A range of stocks')
  await press(review(page), 'Whole market')
  await addBlock(page, 'Filter')
  await typeIntoBlock(page, 'turnover rate above 3% and close above its 20-day average')
  await press(review(page), 'Find conditions')
  await press(review(page), 'Use these')
  // A funnel marked as stale still shows the count of earlier conditions, so the locator takes one
  // without that mark.
  const total = review(page).locator('.canvas-funnel:not([data-stale])', { hasText: 'stocks pass' })
  // Takes the leading digits: '37 stocks pass' gives '37', and the run must then show 'Filter 37'.
  const passing = /^\d+/.exec(await total.innerText())![0]
  await photograph(page, 'review/canvas-filter')
  // The question stands before the filter as yet.
  await press(review(page), /^Move Filter to the left/)
  await press(review(page), 'Run')
  await review(page).locator('.canvas-result__line').getByText(`Filter ${passing}`).waitFor()
  await photograph(page, 'review/canvas-result')

  // The second page opens the canvas before either one renames it, and so holds the older state.
  const other = await open()
  await other.locator('[data-row="review"]').click()
  await press(cardOf(other, 'New canvas'), 'Edit canvas')
  // It must have the canvas as it was before the other one renames it.
  await review(other).getByRole('textbox', { name: 'Canvas name' }).waitFor()
  await press(review(page), 'Edit')
  for (const [browser, name] of [
    [page, 'Evening leads'],
    [other, 'Late leads'],
  ] as const) {
    // The first name must be saved before the second is typed. Otherwise it would be open which
    // page comes too late, and the dialog might appear in the wrong one. The second page gets no
    // such wait, as its change is to meet the dialog instead.
    await review(browser).getByRole('textbox', { name: 'Canvas name' }).fill(name)
    if (browser === page) await review(page).getByText('Saved', { exact: true }).waitFor()
  }
  await press(other.getByRole('dialog', { name: 'This canvas was changed elsewhere' }), 'Take the other version')
  // The field changes some time after the press, so it is polled. 'Evening leads' shows that this
  // page gave up its own 'Late leads'.
  await expect
    .poll(() => review(other).getByRole('textbox', { name: 'Canvas name' }).inputValue())
    .toBe('Evening leads')

  await review(page).getByRole('tab', { name: 'All canvases' }).click()
  await press(cardOf(page, 'Evening leads'), 'Delete canvas')
  const toast = page.getByRole('status').filter({ hasText: 'Deleted' })
  // The toast goes by itself, but not from under the pointer.
  await Promise.all([toast.hover(), press(page.getByRole('dialog', { name: 'Delete canvas' }), 'Delete')])
  // The card must be gone before the undo. Otherwise the last wait could be met by a card that had
  // never left.
  await cardOf(page, 'Evening leads').waitFor({ state: 'detached' })
  await press(toast, 'Undo')
  await cardOf(page, 'Evening leads').waitFor()
})
