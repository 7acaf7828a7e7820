/*
 * Changes the rank and question blocks of one canvas, inserts, removes and restores blocks, and
 * ends in a conflict with a change made elsewhere. Up to there the page alone changes the canvas;
 * then the test reads it with call, writes another version behind the page's back, and lets the
 * page save over an outdated one.
 */
import { test } from 'vitest'
import type { ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'
import { openToldEditor } from './openToldEditor.ts'

test('blocks that are changed again, removed and brought back tell what is written down of them', async () => {
  const editor = await openToldEditor('e2e/review/toldEditor.txt')
  const { call, path, walk, page, review, panel, dialog, blockOf, button, item, undo, enter } = editor
  await blockOf('03 Rank').click()
  // The button of the figure is found by the start of its name, "Figure 1", so it can be found
  // again whichever figure has been chosen.
  await walk('rank', {
    'lowest first': () => panel.getByRole('radio', { name: 'Lowest first' }).click(),
    'by another figure': () => button('Volume ratio').click(),
    'any figure': () => panel.getByRole('button', { name: /^Figure 1/ }).click(),
    'with a period': async () => {
      await dialog.getByLabel('Search the figures').fill('period change')
      await page.keyboard.press('Enter')
    },
    'another period': () => enter('Period of figure 1', '60'),
    'by an indicator': async () => {
      await panel.getByRole('button', { name: /^Figure 1/ }).click()
      await dialog.getByLabel('Search the figures').fill('RSI')
      await page.keyboard.press('Enter')
    },
    'its neighbours': () => panel.getByRole('button', { name: /^Figure 1/ }).click(),
    'one of them': () => dialog.locator('.field-picker__field').nth(1).click(),
    'first five': () => button('First 5').click(),
  })
  await blockOf('04 Question').click()
  await walk('question', {
    'to start with': () => button('Keep the strong').click(),
    'another start': () => button('How they did').click(),
    named: () => enter('Name of the question', 'Evening'),
    'a third start': () => button('Drop the risky').click(),
    // The name is emptied after another start has been chosen, so a given name meets both a new
    // start and its own removal.
    unnamed: () => enter('Name of the question', ''),
    'answer again': () => panel.getByRole('button', { name: /^Answer/ }).click(),
  })
  await walk('line', {
    'between two': () => review.getByRole('button', { name: 'Insert a block here' }).nth(1).click(),
    'a second rank': () => item('Rank').click(),
    // Two blocks are called Rank now. The inserted one stands before the one at place 03, so
    // first() removes that and leaves the older. The undo below then brings back the Filter, the
    // last to go.
    removed: () => review.getByRole('button', { name: 'Remove Rank' }).first().click(),
    'another removed': () => review.getByRole('button', { name: 'Remove Filter' }).first().click(),
    'the last one back': undo,
    'no name': () => review.getByLabel('Canvas name').fill(''),
    'the name before': () => review.getByLabel('Canvas name').blur(),
  })

  // A change that is still to be saved would come into conflict sooner.
  await review.getByText('Saved', { exact: true }).waitFor()
  const { version, blocks } = await call<ReviewCanvas>(path, undefined, 'GET')
  // The version just read is the base, so this write is up to date and is the one that counts. It
  // differs in its name and lacks the last block.
  const theirs = { baseVersion: version, name: 'Elsewhere', blocks: blocks.slice(0, -1) }
  await call(path, theirs, 'PUT')
  await walk('elsewhere', {
    // The page still builds on the version from before that write, so changing the name here is
    // what brings up the conflict.
    changed: () => review.getByLabel('Canvas name').fill('Here'),
    mine: () => dialog.getByRole('button', { name: 'Keep this version' }).click(),
  })
})
