/*
 * Walks through the script studio and the indicator editor and has each state told under a
 * heading, to be held against a written-down text. The first test stores two scripts, runs a
 * backtest, opens the report's parts, then goes on to an indicator, a broken script, and saving,
 * renaming and deleting. The second opens the editor from the indicator picker. Both run as one
 * long session, so each step starts from what the step before left open, and dialogs and menus
 * have to be closed before the next one.
 */
import { test } from 'vitest'
import { openPicker, scriptRow, writeCode } from '#e2e/scripts/scriptJourney.ts'
import { closeEditor, editInStudio, openStudio, studioOf } from '#e2e/scripts/studioJourney.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** It pyramids, goes short, and ends its trades in every way. */
const EVERY_EXIT = `//@version=5
strategy("Every exit", pyramiding = 2, default_qty_type = strategy.percent_of_equity, default_qty_value = 20)
fast = ta.ema(close, 5)
slow = ta.ema(close, 20)
if ta.crossover(fast, slow)
    strategy.entry("Long", strategy.long)
if fast > slow and close < open
    strategy.entry("More", strategy.long)
if ta.crossunder(fast, slow)
    strategy.entry("Short", strategy.short)
if month != month[1]
    strategy.close_all()
strategy.exit("Stop", loss_pct = 3, profit_pct = 5)
plot(fast, "Fast")
`
/**
 * It plots two values, an RSI and the dividends of another symbol. After its run the studio offers
 * compatibility details, which the first test opens, and the second test finds the same code
 * stored as Beta.
 */
const HALF_KNOWN = 'indicator("Half known")\nplot(ta.rsi(close, 14), "Strength")\nplot(request.dividends("AAPL"))'
const LAPTOP = { viewport: { width: 1600, height: 1000 } }

test('the studio, its settings and its reports tell what is written down of them', async () => {
  const { page, hear, hearChoices } = await openAccustomed(
    'e2e/scripts/report/told.txt',
    async ({ call }) => {
      // The titles run against the ids: a is Beta and b is Alpha. An order by id and one by title
      // would therefore look different in the list.
      const scripts = [
        { localId: 'a', title: 'Beta', code: EVERY_EXIT, kind: 'strategy' },
        { localId: 'b', title: 'Alpha', code: 'plot(close)', kind: 'indicator' },
      ]
      await call(ROUTES.scriptsSync, { scripts })
    },
    LAPTOP,
  )
  const studio = studioOf(page)
  const report = page.getByTestId('backtest-report')
  // The same name can be on the page twice, such as Save in the editor and in a dialog over it.
  // The last match is the one that comes later in the document.
  const button = (name: string) => page.getByRole('button', { name, exact: true }).last()
  await openStudio(page)
  await hear('studio')
  // Locators are looked up anew at each use, so `editor` still works after the editor has been
  // closed and opened again further down.
  const editor = await editInStudio(page, EVERY_EXIT)
  await editor.getByRole('button', { name: 'My scripts' }).click()
  await editor.getByRole('button', { name: 'New folder' }).click()
  // Enter accepts the name the folder is offered with, "New folder". The choice on the next line
  // and the deletion near the end both rely on that name.
  await page.keyboard.press('Enter')
  await editor.getByLabel('Move to folder').last().selectOption({ label: 'New folder' })
  await hear('editor')
  await closeEditor(page)

  // The first run opens the settings instead of starting, so the report only comes after the
  // dialog is submitted. The later run of the indicator needs no such step.
  await studio.locator('[data-guide-target="run-btn"]').click()
  await hear('settings')
  const fields = { 'Initial capital': '500000', 'Commission (%)': '0.05', 'Slippage (ticks)': '2', 'Lot size': '10' }
  for (const [name, value] of Object.entries(fields)) await page.getByLabel(name).fill(value)
  // No name is given, so this works only while the dialog has exactly one checkbox.
  await page.getByRole('dialog').getByRole('checkbox').click()
  await page.locator('.ks-dialog__footer [type="submit"]').click()
  await report.waitFor()
  await hear('report')
  await button('Run options').click()
  await page.getByRole('menuitem').click()
  await hear('settings > again')
  // Cancel leaves the settings of the finished run as they are, so the report does not become
  // outdated before its parts are told.
  await button('Cancel').click()

  // `all` does not wait but lists what is there at that moment, which is why the report was
  // awaited above.
  for (const column of await report.locator('.report-tabs > .report-head').all()) await hearChoices('report', column)
  await hearChoices('report', report.locator('.report-bar__tools'))
  await hearChoices('report', report.locator('.report-bar__ranges'))
  for (const popover of await report.locator('.report-bar [aria-haspopup="dialog"]').all()) {
    await popover.click()
    // The heading is taken from the button's own text, so a new wording on the button also changes
    // the heading in the told text.
    await hear(`report > ${await popover.textContent()}`)
    await page.keyboard.press('Escape')
  }
  await report.locator('.report-tabs').last().getByRole('tab').first().click()
  const trades = report.locator('.report-trades td [aria-expanded]')
  // The selector matches open and closed rows alike, so the indexes do not shift as rows open. The
  // script has to give at least 12 trades that can be opened.
  for (let index = 0; index < 12; index++) await trades.nth(index).click()
  await hear('report > opened trades')

  await report.getByRole('tab', { name: /^Console/ }).click()
  await hearChoices('report > log', report.locator('.script-log__filters'))

  // The new text is not run yet, so what is heard next is the old result marked as outdated, and
  // only then the indicator's own.
  await editInStudio(page, HALF_KNOWN)
  await closeEditor(page)
  await hear('indicator > outdated')
  await studio.locator('[data-guide-target="run-btn"]').click()
  await page.getByTestId('indicator-report').waitFor()
  await hear('indicator')
  await studio.locator('.script-compatibility > button').click()
  await hear('indicator > details')

  // Two faults of different kinds: `1 +* 2` cannot be parsed, and `ta.smaa` is not a known
  // function.
  await editInStudio(page, 'indicator("Broken")\nplot(1 +* 2)\nplot(ta.smaa(close))')
  await page.keyboard.press('Control+Enter')
  await hear('editor > broken')
  await hearChoices('editor > log', editor.locator('.script-log__filters'))
  await button('Save').click()
  await hear('save as')
  await page.getByRole('dialog', { name: 'Save script' }).getByLabel('Name').fill('Kept')
  await page.keyboard.press('Enter')
  // Saving goes on after the dialog has closed. Without waiting for the gallery to say it is
  // synced, the telling could catch a state in between.
  await page
    .locator('.script-gallery')
    .getByText(/Synced/)
    .waitFor()
  await hear('saved')
  await page.keyboard.press('Escape')

  // The menu's button carries the script's name, so after a rename the script has to be addressed
  // by its new name.
  const choose = async (action: string, name: string) => {
    await editor.getByRole('button', { name: `Actions for ${name}` }).click()
    await page.getByRole('menuitem', { name: action }).click()
  }
  await editor.getByRole('button', { name: 'Open Alpha' }).click()
  await hear('editor > Alpha')
  await choose('Rename', 'Alpha')
  await editor.getByLabel('Script name').fill('Zeta')
  await page.keyboard.press('Enter')
  await hear('editor > renamed')
  // Neither name was touched by the rename above. Each deletion is told twice, once while it asks
  // and once when it is done.
  for (const name of ['Beta', 'New folder']) {
    await choose('Delete', name)
    await hear(`editor > delete ${name}`)
    await button('Delete').click()
    await hear(`editor > deleted ${name}`)
  }
  await closeEditor(page)
})

test('the editor of an indicator tells what is written down of it', async () => {
  const { page, hear } = await openAccustomed('e2e/scripts/report/toldEditor.txt', async ({ call }) => {
    // One script is a favourite, the other has a description and a tag, so the two edits below
    // show differently filled fields.
    const scripts = [
      { localId: 'a', title: 'Alpha', code: 'indicator("Alpha")\nplot(close)', kind: 'indicator', favorited: true },
      { localId: 'b', title: 'Beta', code: HALF_KNOWN, kind: 'indicator', description: 'Half of it', tags: ['Odd'] },
    ]
    await call(ROUTES.scriptsSync, { scripts })
  })
  const editor = page.locator('.script-editor-modal')
  await openPicker(page)
  await page.locator('.indicator-modal__category', { hasText: 'Scripts' }).click()
  await hear('picker')
  for (const name of ['Alpha', 'Beta']) {
    await scriptRow(page, name).hover()
    await scriptRow(page, name).locator('.script-row__tools button').nth(1).click()
    await editor.locator('.monaco-editor .view-line').first().waitFor()
    await hear(`edit ${name}`)
    // Nothing was changed, so Escape closes the editor at once. With a changed text it asks first,
    // as the step "new > discard" shows.
    await page.keyboard.press('Escape')
    await editor.waitFor({ state: 'detached' })
  }
  await page.getByRole('button', { name: 'New script' }).click()
  await editor.locator('.monaco-editor .view-line').first().waitFor()
  await hear('new')
  await writeCode(page, 'strategy("x")\nplot(1 +* 2)')
  await hear('new > broken')
  await writeCode(page, 'strategy("Wrong kind")')
  // The text before had two lines and this one has one, so "lines: 1" shows that the editor has
  // taken in the new text. Saving earlier could judge the old one.
  await editor.getByText('lines: 1').waitFor()
  await page.keyboard.press('Control+S')
  await hear('new > refused')
  // The refused save left the editor open, so the text can simply be replaced by one of the right
  // kind.
  await writeCode(page, 'indicator("Pasted")\nplot(open, "Open")')
  await page.keyboard.press('Escape')
  await hear('new > discard')
  await page.getByRole('button', { name: 'Keep editing' }).click()
  await page.keyboard.press('Control+S')
  // Only a save that is accepted closes the editor, so its going away shows that the script is in
  // the list told next.
  await editor.waitFor({ state: 'detached' })
  await hear('picker > one more')
})
