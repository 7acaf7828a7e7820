/*
 * Puts three saved scripts on the chart, hides, removes and restores them through the legend,
 * reloads, and then adds one of them twice from the studio. The scripts reach the account through
 * the sync route in the setup callback, and the picker later finds them by the same titles. The
 * legend's state carries over from step to step and into the reload.
 */
import { test } from 'vitest'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openPicker, scriptRow } from '#e2e/scripts/scriptJourney.ts'
import { closeEditor, editInStudio, openStudio, studioOf } from '#e2e/scripts/studioJourney.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/**
 * A key serves as the script's id, its title and the text by which its legend row is found, so it
 * repeats the name inside the code. Broken calls ta.smaa, one letter more than ta.sma.
 */
const SCRIPTS = {
  Middle: 'indicator("Middle", overlay=true)\nplot(hl2, "Half")',
  Spread: 'indicator("Spread")\nplot(high - low, "Range")',
  Broken: 'indicator("Broken", overlay=true)\nplot(ta.smaa(close, 5))',
}

test('scripts on the chart, and what is done with them twice, tell what is written down of them', async () => {
  const { page, hear, walk } = await openAccustomed(
    'e2e/scripts/chart/told.txt',
    async ({ call }) => {
      const scripts = Object.entries(SCRIPTS).map(([title, code]) => ({
        localId: title,
        title,
        code,
        kind: 'indicator',
        description: `Draws ${title}.`,
      }))
      await call(ROUTES.scriptsSync, { scripts })
    },
    { viewport: { width: 1600, height: 1000 }, hovered: '.legend-row, .script-studio' },
  )
  const pressIn = async (title: string, action: RegExp) => {
    // hasText matches a part of the row's text, so a title must not occur in a second row, or the
    // hover fails as ambiguous.
    const row = page.locator('.legend-row', { hasText: title })
    await row.locator('.legend-row__name').hover()
    await row.getByRole('button', { name: action }).click()
  }
  await openPicker(page)
  for (const title of Object.keys(SCRIPTS)) await scriptRow(page, title).locator('.indicator-row__toggle').click()
  await page.keyboard.press('Escape')
  await hear('legend')
  // Undo brings Middle back and redo removes it again, so the reload below starts with Middle gone
  // and Spread hidden.
  await walk('legend', {
    hidden: () => pressIn('Middle', /Hide/),
    shown: () => pressIn('Middle', /Show/),
    'hidden again': () => pressIn('Spread', /Hide/),
    removed: () => pressIn('Middle', /Remove/),
    back: () => page.keyboard.press('Control+Z'),
    'removed again': () => page.keyboard.press('Control+Shift+Z'),
  })
  await page.reload()
  await waitForSeries(page)
  await hear('reloaded')

  await openStudio(page)
  await editInStudio(page, SCRIPTS.Spread)
  await closeEditor(page)
  await studioOf(page).getByRole('button', { name: 'Add to chart' }).click()
  // The first addition asks for a name, and Enter accepts the one offered. The second, below, is
  // made without this dialog.
  await page.getByRole('dialog', { name: 'Save script' }).getByLabel('Name').press('Enter')
  await hear('added')
  await studioOf(page).getByRole('button', { name: 'Add to chart' }).click()
  await hear('added twice')
})
