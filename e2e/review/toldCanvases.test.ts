/*
 * Stores four canvases over the wire and starts a run of the unfinished one before the page is
 * used, then goes through their cards, the editor and the results. The drafts are built from
 * blocks, stored by call, and found again on the page by the names they were given. Between
 * canvases toList goes back to the list, because cardOf needs the cards on show. The canvas of
 * twelve blocks is edited first and deleted at the very end.
 */
import type { Locator } from 'playwright'
import { test } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { newBlock, paramsOfSort, type CanvasDraft } from '#packages/core/canvas/CanvasBlock.ts'
import type { ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'
import { REVIEW_CANVASES_ROOT as CANVASES } from '#packages/core/wire/reviewCanvases.ts'
import { DRAFTS } from './canvasDrafts.ts'

/**
 * The second block asks for an answer but is given no question text, and it is this canvas whose
 * run fails.
 */
const UNFINISHED = { name: 'No question', blocks: [newBlock([], 'sector', {}), newBlock([], 'prompt')] }
/**
 * The market is ranked by pctChgDays:20 from the highest down, the first 12 are kept, and the
 * question is asked about those. The question is set on the block after newBlock has made it,
 * because it stands beside the parameters and not among them.
 */
const LEADERS = {
  name: 'Leaders',
  blocks: [
    newBlock([], 'market'),
    newBlock([], 'sort', paramsOfSort({ key: { token: 'pctChgDays:20', order: 'desc' }, keep: 12 })),
    { ...newBlock([], 'prompt', { mode: 'answer' }), prompt: 'What do these stocks have in common?' },
  ],
}

test('canvases and their results tell what is written down of them', async () => {
  const { page, hear, press } = await openAccustomed('e2e/review/toldCanvases.txt', async ({ stage, user, call }) => {
    // The name doubles as the request id, so the drafts need names that differ.
    const store = (draft: CanvasDraft) =>
      call<ReviewCanvas>(CANVASES, { requestId: draft.name, source: 'draft', presetId: null, draft })
    for (const draft of [DRAFTS.one, DRAFTS.twelve, LEADERS]) await store(draft)
    // Stored last and on its own, since the run below needs the id and the version that come back.
    const { id, version } = await store(UNFINISHED)
    // It fails, in the language of whoever has started it.
    await operationsClient(stage.address).call(`${CANVASES}/${id}:run`, {
      token: user.token,
      headers: { 'Accept-Language': 'en' },
      body: { requestId: 'run', version },
    })
  })
  const review = page.locator('#review-floating-window')
  const dialog = page.getByRole('dialog').last()
  const panel = review.locator('.canvas-panel')
  const pressAll = async (screen: string, buttons: Locator) => {
    for (let index = 0; index < (await buttons.count()); index++) {
      // A button may hold several lines of text and only the first goes into the label: "Rank\nby
      // a figure" would give "Rank".
      const [name] = (await buttons.nth(index).innerText()).split('\n')
      await press(`${screen} > ${name}`, buttons.nth(index))
    }
  }
  const cardOf = (name: string) => review.locator('.canvas-card', { hasText: name })
  // The texts looked for carry the place of a block, as in "07 Rank". They hold only while the
  // blocks keep their places, so moving and removing come after the last of these lookups.
  const blockOf = (text: string) => review.locator('.canvas-block__body', { hasText: text }).first()
  const toList = (after: string) => press(`canvases after ${after}`, review.getByRole('tab', { name: 'All canvases' }))

  await page.locator('[data-row="review"]').click()
  await hear('canvases')
  await press('failed', cardOf('No question').getByRole('button', { name: 'No question' }))
  await toList('the failed one')
  await press('unfinished', cardOf('No question').getByRole('button', { name: 'Run' }))
  await toList('the unfinished one')

  await press('twelve', cardOf('Twelve blocks').getByRole('button', { name: 'Edit canvas' }))
  await pressAll('twelve > source', panel.locator('.ks-filter-chip'))
  // Both have been pressed in the round above; here they are chosen once more, starting from the
  // last chip of that round.
  for (const name of ['A range of stocks', 'Whole market']) {
    await press(`twelve > again > ${name}`, panel.getByRole('button', { name }))
  }
  await press('twelve > filter', blockOf('02 Filter'))
  // Disabled pills are left out, as a Playwright click would wait for them to be enabled.
  await pressAll('twelve > usual', review.locator('.canvas-pills button:not(:disabled)'))
  await press('twelve > conditions', review.locator('.canvas-panel__foot button').last())
  for (const [label, choice] of [
    ['How the conditions combine', 'any of these holds'],
    ['Comparison of Turnover rate', '≤'],
    ['What Turnover rate is compared with', 'rank'],
  ] as const) {
    // A plain string is matched against the value or the label of an option. The same text that
    // finds the field also ends the label given to hear.
    await review.getByLabel(label).first().selectOption(choice)
    await hear(`twelve > conditions > ${label}`)
  }
  await press('twelve > conditions > figures', review.locator('.condition__chip').nth(1))
  await page.keyboard.press('Escape')
  // Unlike in pressAll, the number of buttons is settled once, before the first press. Their names
  // are taken from aria-label, each read just before its own button is pressed.
  for (const tool of await review.locator('.condition__tools').nth(1).getByRole('button').all()) {
    await press(`twelve > conditions > ${await tool.getAttribute('aria-label')}`, tool)
  }
  await press('twelve > sort', blockOf('07 Rank'))
  await pressAll('twelve > sort', panel.locator(':is(.ks-filter-chip, [role="radio"])'))
  await press('twelve > question', blockOf('10 Question'))
  await pressAll('twelve > question', review.locator('.prompt-panel__modes button'))
  // Moving, removing and undoing form one chain: Undo sits in the toast that follows the removal,
  // so nothing may come between the two.
  await press('twelve > moved', review.getByRole('button', { name: /to the left$/ }))
  await press('twelve > removed', review.getByRole('button', { name: /^Remove / }).nth(2))
  await press('twelve > back', page.locator('.ks-toast').getByRole('button', { name: 'Undo' }))
  await toList('twelve')

  await press('one', cardOf('One block').getByRole('button', { name: 'Run' }))
  await toList('one')
  await cardOf('Leaders').getByRole('button', { name: 'Run' }).click()
  // The result has to be on show before hear is called, so this run is started by a plain click
  // and waited for.
  await review.locator('.canvas-result').waitFor()
  await hear('leaders')
  await press('leaders > all', review.locator('.canvas-list [aria-expanded="false"]'))
  await press('leaders > edit', review.getByRole('button', { name: 'Edit', exact: true }))
  await toList('leaders')
  await press('removed', cardOf('Twelve blocks').getByRole('button', { name: 'Delete canvas' }))
  await press('removed > Delete', dialog.getByRole('button', { name: 'Delete' }))
})
