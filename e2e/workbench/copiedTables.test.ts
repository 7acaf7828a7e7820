/*
 * Follows figures out of the page by three ways, the keyboard, a copy button and a downloaded
 * file, and compares them with what the screen shows. An account gets two holdings before the page
 * opens, and the holdings table, the agent's answers and a backtest report are then read in turn.
 * `keepCopies` puts copied text on the page's body, and `copiedBy` clears it, runs a step and cuts
 * the new text into cells.
 */
import { text } from 'node:stream/consumers'
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { ask } from '#e2e/agent/agentJourney.ts'
import { operationsClient, registerAccount } from '#e2e/harness/accounts.ts'
import { closeEditor, editInStudio, openStudio, runFirstBacktest, TWO_AVERAGES } from '#e2e/scripts/studioJourney.ts'
import { formatSignedAmount } from '#features/holdings/holdingNumbers.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { openWorkbench } from './openWorkbench.ts'

/** A spreadsheet adds up the cells that it takes for numbers, and passes over any other. */
function sumOf(cells: readonly (string | undefined)[]): number {
  // A missing cell counts as an empty one, which the pattern refuses. "+1,250.50" and "-50.50"
  // make 1200, while a name, a code such as 600519.SH or a figure with the typographic minus sign
  // adds nothing.
  return cells
    .filter((cell = '') => /^[+-]?[\d,]+(?:\.\d+)?%?$/.test(cell))
    .reduce((sum, cell) => sum + Number(cell!.replaceAll(/[,%]/g, '')), 0)
}

/** All journeys share the browser's clipboard, so the page keeps what it copies. */
function keepCopies(page: Page): Promise<void> {
  return page.evaluate(() => {
    const keep = (copied: string) => void (document.body.dataset['copied'] = copied)
    // Heard on the window, the event has already passed the handlers further down that fill its
    // data.
    window.addEventListener('copy', ({ clipboardData }) => keep(clipboardData!.getData('text/plain')))
    navigator.clipboard.writeText = async (copied) => keep(copied)
  })
}

/** The cells of what a step copies. */
async function copiedBy(page: Page, copy: () => Promise<unknown>): Promise<string[][]> {
  // Otherwise the wait below would end at once with the copy before.
  await page.evaluate(() => delete document.body.dataset['copied'])
  await copy()
  const copied = await page.waitForFunction(() => document.body.dataset['copied'])
  return (await copied.jsonValue())!.split('\n').map((line) => line.split('\t'))
}

async function download(page: Page, button: Locator): Promise<string> {
  // The wait begins before the click, or a quick download could be missed.
  const [file] = await Promise.all([page.waitForEvent('download'), button.click()])
  return text(await file.createReadStream())
}

async function dragOver(from: Locator, to: Locator): Promise<void> {
  const [start, end] = [(await from.boundingBox())!, (await to.boundingBox())!]
  const { mouse } = from.page()
  await mouse.move(start.x + 2, start.y + 4)
  await mouse.down()
  // From near the top left corner of one cell to near the bottom right of the other, in steps, so
  // that the page sees a drag and not a jump.
  await mouse.move(end.x + end.width - 2, end.y + end.height - 4, { steps: 5 })
  await mouse.up()
}

test('what is copied and exported says whose figures it has, and a spreadsheet adds them up as the screen does', async () => {
  const account = await registerAccount()
  for (const [ts, [symbol, price]] of Object.entries({ '600519.SH': 2400, '600526.SH': 4 }).entries()) {
    const holding = holdingOf([entry(`buy 100 @${price} 2026-12-01`)], { symbol, name: symbol })
    const body = { holding, changed: [], writeId: holding.id, series: holding.id, ts }
    const path = `${OPERATIONS_ROUTES.review}/holdings/${holding.id}`
    await operationsClient().call(path, { token: account.token, method: 'PUT', body })
  }
  const page = await openWorkbench('/?symbol=600519.SH', {
    account,
    // The report counts its trades where it has room.
    viewport: { width: 1600, height: 1000 },
  })

  // The listener and the replaced `writeText` live in the document, so they are set after it has
  // opened and would be lost with a reload.
  await keepCopies(page)

  await page.getByRole('tab', { name: 'Holdings' }).click()
  await page.getByRole('button', { name: 'Show all figures' }).click()
  const rows = page.locator('.holdings-table tbody tr')
  await expect.poll(() => rows.count()).toBe(2)
  // Above the table, which then moves down
  for (const told of ['Worst of the day', 'Main force']) await page.getByText(told).waitFor()
  await dragOver(rows.first().locator('td').nth(1), rows.last().locator('td').nth(5))
  const [heads, ...held] = await copiedBy(page, () => page.keyboard.press('Control+C'))
  expect(held.map(([name]) => name)).toEqual(['Lanchuan Spirits', 'Chengyue Bank'])
  for (const head of ['Market value', 'Unrealized P&L', 'Day']) {
    // The first copied line holds the heads, so a column is found by its name wherever it stands.
    const sum = formatSignedAmount(sumOf(held.map((cells) => cells[heads!.indexOf(head)])))
    // The formatted sum starts with a sign, which the summary does not show for the market value.
    const shown = page.locator('.holdings-summary').getByText(head === 'Market value' ? sum.slice(1) : sum)
    await shown.first().waitFor()
  }
  await page.keyboard.press('Escape')

  await page.locator('[data-row="agent"]').click()
  const answer = await ask(page.locator('.agent-panel'), 'Backtest a moving average cross on 600519 and 600526')
  for (const [index, name] of ['Lanchuan Spirits', 'Chengyue Bank'].entries()) {
    const block = answer.locator('.answer-block').nth(index)
    await block.hover()
    const copy = block.getByRole('button', { name: 'Copy' })
    const [labels, figures, , about] = await copiedBy(page, () => copy.click())
    const shown = (await block.innerText()).replaceAll('−', '-')
    // A figure has to stand right below its label on the screen, so a copy that shifts the figures
    // by one column fails.
    for (const [place, label] of labels!.entries()) expect(shown).toContain(`${label}\n${figures![place]}`)
    const file = await download(page, block.getByRole('button', { name: 'Export' }))
    // All mentions are collected, so a second instrument fails, and so does the right one named
    // twice.
    const instruments = (said: string) => said.match(/Lanchuan Spirits|Chengyue Bank/g)
    expect({ copied: instruments(about!.join()), exported: instruments(file) }).toEqual({
      copied: [name],
      exported: [name],
    })
  }

  await openStudio(page)
  await editInStudio(page, TWO_AVERAGES)
  await closeEditor(page)
  await runFirstBacktest(page)
  const report = page.getByTestId('backtest-report')
  const countTrades = async () => /\d+/.exec((await report.getByRole('tab', { name: /^Trades/ }).textContent())!)![0]
  // Counted before the range is narrowed: the file has to give this total and the days from 2010
  // to 2026, whatever the screen shows.
  const trades = await countTrades()
  await report.locator('.report-bar__ranges').getByText('1Y').click()
  // Until the count has changed, the export would not prove that it differs from the view.
  await expect.poll(countTrades).not.toBe(trades)
  await page.getByTestId('backtest-export-btn').click()
  const file = await download(page, page.getByTestId('backtest-export-report'))
  expect(file.split('\n')).toEqual(
    expect.arrayContaining([
      'Script,Two averages',
      'Instrument,Lanchuan Spirits 600519.SH',
      'Timeframe,Daily',
      'First day,2010-01-04',
      'Last day,2026-12-31',
      `Total trades,${trades}`,
    ]),
  )
})
