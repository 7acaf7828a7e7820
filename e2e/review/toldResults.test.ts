/*
 * Starts a canvas run through the service, then drives the review window through that earlier
 * result, a fresh run of the same canvas and two more runs from the list of canvases. The setup
 * callback ends with the first run done and the ledger furnished. The browser steps share a single
 * page, so a step starts from the tab, the sorting and the open lists that the one before has
 * left.
 */
import type { Locator } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { furnishLedger } from '#e2e/holdings/furnishLedger.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { newBlock, paramsOfSort, type CanvasBlock, type PromptMode } from '#packages/core/canvas/CanvasBlock.ts'
import type { ReviewCanvas, ReviewCanvasRun } from '#packages/core/canvas/ReviewCanvas.ts'
import { REVIEW_CANVASES_ROOT as CANVASES } from '#packages/core/wire/reviewCanvases.ts'

/**
 * The prompt is spread in after the new block's own fields, so it replaces whatever newBlock has
 * put there.
 */
const question = (mode: PromptMode, prompt: string): CanvasBlock => ({ ...newBlock([], 'prompt', { mode }), prompt })

/**
 * The blocks go from wide to narrow: the market, the 30 with the greatest change over 20 days, a
 * filter in words, and a question.
 */
const PICKED = {
  name: 'Picked',
  blocks: [
    newBlock([], 'market'),
    newBlock([], 'sort', paramsOfSort({ key: { token: 'pctChgDays:20', order: 'desc' }, keep: 30 })),
    question('filter', 'Keep only the strong ones: above the 20-day average, and up on the day.'),
    question('answer', 'What are their trends, and where are support and resistance?'),
  ],
}

test('the results of canvases, new and old, tell what is written down of them', async () => {
  const { page, press, walk } = await openAccustomed('e2e/review/toldResults.txt', async (account) => {
    const body = { requestId: 'picked', source: 'draft', presetId: null, draft: PICKED }
    // The id returned here goes into the paths of the run, and the version into its body, so the
    // run is tied to the draft just saved.
    const { id, version } = await account.call<ReviewCanvas>(CANVASES, body)
    // It answers in the language of whoever has started it.
    const run = await operationsClient(account.stage.address).call<ReviewCanvasRun>(`${CANVASES}/${id}:run`, {
      token: account.user.token,
      headers: { 'Accept-Language': 'en' },
      body: { requestId: 'first', version },
    })
    // The undefined stands for a missing body, to reach the method, which is the third argument.
    const read = () => account.call<ReviewCanvasRun>(`${CANVASES}/${id}/runs/${run.id}`, undefined, 'GET')
    // It must end on its own day.
    await expect.poll(async () => (await read()).status).toBe('done')
    // Comes after the poll has seen 'done', so the first run has ended before the ledger is
    // touched.
    await furnishLedger(account)
  })
  const review = page.locator('#review-floating-window')
  const result = review.locator('.canvas-result')
  // For a pattern, Playwright ignores exact. Without first(), a click would fail as soon as two
  // buttons matched.
  const button = (name: string | RegExp) => review.getByRole('button', { name, exact: true }).first()
  const cardOf = (name: string) => review.locator('.canvas-card', { hasText: name })
  const run = async (start: Locator) => {
    await start.click()
    await result.waitFor()
  }
  // A locator is looked up anew at each use, so first() and last() follow the table as it stands
  // at that step.
  const heads = result.locator('.canvas-list .answer-table__sort')

  await page.locator('[data-row="review"]').click()
  await press('an old one', cardOf('Picked').getByRole('button', { name: 'Picked', exact: true }))
  // The order matters. Index 1 counts from zero, so it is the second of the earlier runs, and the
  // two clicks on the first head sort by name and then turn that round.
  await walk('run again', {
    now: async () => {
      await button('Run again').click()
      await result.getByText('Figures of the Mar 6 close').waitFor()
    },
    'the old one again': () => result.getByLabel('Earlier runs').selectOption({ index: 1 }),
    'the latest again': () => button('See the latest').click(),
    'its stocks': () => result.locator('.canvas-list [aria-expanded="false"]').click(),
    'all of them': () => result.locator('.canvas-list .canvas-table > button').click(),
    'by name': () => heads.first().click(),
    'by name, turned round': () => heads.first().click(),
    'by the last figure': () => heads.last().click(),
    // Matches only what is expanded, so it needs the list that 'its stocks' has opened.
    hidden: () => result.locator('.canvas-list [aria-expanded="true"]').click(),
    'after an edit': async () => {
      await button('Edit').click()
      await review.getByLabel('Canvas name').fill('Chosen')
      await review.getByRole('tab', { name: /^Run result/ }).click()
    },
  })
  await review.getByRole('tab', { name: 'All canvases' }).click()
  // Both rounds end back on the list, where the next card is looked for.
  for (const name of ['My holdings', 'Strong leads']) {
    await run(cardOf(name).getByRole('button', { name: 'Run' }))
    await press(name, review.getByRole('heading', { name }))
    await review.getByRole('tab', { name: 'All canvases' }).click()
  }
  await walk('cards', {
    'an official one deleted': async () => {
      // The card's button opens a dialog that is sought on the whole page, not in the window. The
      // step after this one needs the toast with Undo.
      await cardOf('Strong leads').getByRole('button', { name: 'Delete canvas' }).click()
      await page.getByRole('dialog').last().getByRole('button', { name: 'Delete' }).click()
    },
    'taken back': () => page.locator('.ks-toast').getByRole('button', { name: 'Undo' }).click(),
    'a new one': () => button('+ New').click(),
    'beside the charts': () => button('Restore to floating window').click(),
    'over the whole page': () => button('Fill the window').click(),
  })
  // Drops what the page held in memory, so what shows afterwards was kept elsewhere.
  await page.reload()
  await press('after a reload', page.locator('[data-row="review"]'))
})
