/*
 * Drives the script studio through whole journeys: running a strategy and changing its settings,
 * failing and stopped runs, saving an indicator, filing scripts, templates and a replay. Each test
 * opens its own workbench page. Code goes in through the large editor; runs started there are
 * judged by its log, while runs started after closing it are judged by the report. Results are
 * read from the exported trade rows and from the chart's state inside the page. Where the chart
 * catches up only after an action, the tests poll instead of reading once.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { showTimeframe, viewOf } from '#e2e/liveChart/openChart.ts'
import { signOut } from '#e2e/start/visitor.ts'
import { chooseFromMenu, openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { drawnPlots } from './scriptJourney.ts'
import {
  closeEditor,
  editInStudio,
  exportedTrades,
  openStudio,
  pasteCode,
  runFirstBacktest,
  studioOf,
  TWO_AVERAGES,
} from './studioJourney.ts'

const LAPTOP = { viewport: { width: 1600, height: 900 } }

const markerCount = (page: Page) => page.evaluate(() => hostedChart.controller.getContext().scriptShapes.length)
/**
 * The exact name keeps "Delete" or "Run options" from matching longer names. When several buttons
 * share a name, the last in the document is taken, such as the one in a dialog added after the
 * others.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last()

test('a strategy is run, reported and drawn; new settings outdate its report, and the chart moves on without it', async () => {
  const page = await openWorkbench('/', LAPTOP)
  await chooseFromMenu(page, 'strategy', 'Script studio')
  await editInStudio(page, TWO_AVERAGES)
  await closeEditor(page)
  await runFirstBacktest(page)
  // The plot titles come from the script's two plot calls. They are polled because the report may
  // be there before the chart has drawn.
  await expect.poll(() => drawnPlots(page)).toEqual(['Fast', 'Slow'])
  expect(await markerCount(page)).toBeGreaterThan(0)
  const trades = await exportedTrades(page)
  expect(trades.join()).toContain('stop_loss')

  const outdated = studioOf(page).getByText('Outdated', { exact: true })
  await button(page, 'Run options').click()
  await page.getByRole('menuitem').click()
  // 50 lies outside 0 to 10, so saving is refused and the dialog stays open for the second value.
  await page.getByLabel('Commission (%)').fill('50')
  await button(page, 'Save settings').click()
  await page.getByText('Enter a number from 0 to 10').waitFor()
  await page.getByLabel('Commission (%)').fill('1')
  await button(page, 'Save settings').click()
  // Saving alone marks the report as outdated; the mark goes only with the next run.
  await outdated.waitFor()
  await button(page, 'Run backtest').click()
  await button(page, 'Run backtest').waitFor()
  await outdated.waitFor({ state: 'detached' })
  // The script sets a commission of 0.1, so a run with 1 must change the rows. Unchanged rows
  // would mean that the new setting never reached the run.
  await expect.poll(() => exportedTrades(page)).not.toEqual(trades)

  const daily = await exportedTrades(page)
  // Changing the timeframe outdates the report but does not replace it: the plots are drawn on
  // weekly bars, while the export still holds the daily trades taken just before.
  await showTimeframe(page, '1w')
  await outdated.waitFor()
  await expect.poll(() => drawnPlots(page)).toEqual(['Fast', 'Slow'])
  expect(await exportedTrades(page)).toEqual(daily)

  await button(page, 'Close the studio').click()
  // The plots are polled until they are gone, and only then are the markers counted once.
  await expect.poll(() => drawnPlots(page)).toEqual([])
  expect(await markerCount(page)).toBe(0)
})

test('a syntax error names its place, a failure on a bar gives no report, and Stop ends an endless run', async () => {
  const page = await openWorkbench('/', LAPTOP)
  await openStudio(page)
  const editor = await editInStudio(page, 'x = 1\nplot(x')
  const log = editor.getByRole('log')
  // The shortcut goes to whatever has the focus, which pasting has left in the editor.
  await page.keyboard.press('Control+Enter')
  await log.getByText('There should be `)` here, not the end of the script').waitFor()

  // The entry is placed on bars before the 50th, so there are orders by the time the error is
  // raised. The run must still leave no report at all, not a partial one.
  await pasteCode(
    page,
    'strategy("Fails")\nstrategy.entry("L", strategy.long)\nif bar_index == 50\n    runtime.error("Broken")',
  )
  await page.keyboard.press('Control+Enter')
  await page.locator('.ks-dialog__footer [type="submit"]').click()
  await log.getByText(/Broken/).waitFor()
  expect(await page.getByTestId('backtest-report').count()).toBe(0)

  // The inner line runs 9001 * 9001 times, about 81 million, on every single bar, so the run
  // cannot end by itself before Stop is pressed.
  await pasteCode(
    page,
    'indicator("Slow")\nvar x = 0.0\nfor i = 0 to 9000\n    for j = 0 to 9000\n        x += math.sin(j)\nplot(x)',
  )
  await page.keyboard.press('Control+Enter')
  // Stop is pressed only after the log names the run, because before that there may be nothing to
  // stop.
  await log.getByText(/Running "Slow"/).waitFor()
  await editor.getByRole('button', { name: 'Stop' }).click()
  await log.getByText('The run was stopped').waitFor()
})

test('an indicator that reads another symbol is saved and added, and its legend opens it again after asking', async () => {
  const page = await openWorkbench('/', LAPTOP)
  await openStudio(page)
  await editInStudio(page, 'indicator("Pair", overlay=true)\nplot(request.security("AAPL", "D", close), "Other")')
  await closeEditor(page)
  await button(page, 'Add to chart').click()
  // Enter accepts the suggested name, which is the title in the script's first line; the legend
  // row is later found by it.
  await page.getByRole('dialog', { name: 'Save script' }).getByLabel('Name').press('Enter')
  // One finite value is enough, since bars without a counterpart in the other symbol may hold
  // none. Before the plot exists the result is undefined, and the poll goes on.
  const hasValues = () =>
    page.evaluate(() => hostedChart.controller.getContext().scriptPlotOverlays[0]?.values.some(Number.isFinite))
  await expect.poll(hasValues).toBe(true)

  await button(page, 'Edit code').click()
  await button(page, 'New script').click()
  // This text is left unsaved on purpose: it is what the legend has to ask about before loading
  // the other script.
  await pasteCode(page, 'plot(open)')
  await closeEditor(page)
  const openFromLegend = () => page.locator('button.legend-row__name', { hasText: 'Pair' }).click()
  const name = studioOf(page).locator('.studio-script-name')
  await openFromLegend()
  await button(page, 'Keep editing').click()
  // Declining must leave the unsaved script in place. The same click then asks a second time, and
  // this time the script is loaded.
  expect(await name.innerText()).toContain('Unsaved')
  await openFromLegend()
  await button(page, 'Load script').click()
  await name.getByText('Pair').waitFor()
  // The quoted plot title occurs only in the saved code, so finding it shows that the text was
  // loaded and not just the name.
  await page.locator('.se-code-modal').getByText('"Other"').waitFor()
})

test('the sidebar renames a script and files it, and a deleted folder leaves it there', async () => {
  const page = await openWorkbench('/', { ...LAPTOP, account: undefined })
  await openStudio(page)
  const editor = await editInStudio(page, 'indicator("First")\nplot(close)')
  await page.keyboard.press('Control+S')
  await page.getByRole('dialog', { name: 'Save script' }).getByLabel('Name').press('Enter')
  await page.locator('.gallery-row', { hasText: 'First' }).waitFor()
  await page.keyboard.press('Escape')
  await editor.getByRole('button', { name: 'My scripts' }).click()

  async function choose(action: string, name: string): Promise<void> {
    await button(page, `Actions for ${name}`).click()
    await page.getByRole('menuitem', { name: action }).click()
  }
  // Renames once by double click and once from the menu. The first is given up with Escape, and
  // the second looks the script up as "First", so it would fail if "Dropped" had been kept.
  for (const [startRenaming, typed, key] of [
    [() => button(page, 'Open First').dblclick(), 'Dropped', 'Escape'],
    [() => choose('Rename', 'First'), 'Second', 'Enter'],
  ] as const) {
    await startRenaming()
    await editor.getByLabel('Script name').fill(typed)
    await page.keyboard.press(key)
  }
  await button(page, 'New folder').click()
  // Enter keeps the name the new folder is offered with, by which it is found below.
  await page.keyboard.press('Enter')
  await editor.getByLabel('Move to folder').selectOption({ label: 'New folder' })
  const folder = editor.getByRole('group', { name: 'New folder' })
  await folder.getByText('Second').waitFor()
  // The script is inside the folder at this point. Once the group is gone its button must still be
  // there, which shows that deleting a folder does not delete its scripts.
  await choose('Delete', 'New folder')
  await button(page, 'Delete').click()
  await folder.waitFor({ state: 'detached' })
  await button(page, 'Open Second').waitFor()
})

test('a template brings its companion, a trade leads the chart to its bar, and signing out leaves nothing', async () => {
  const page = await openWorkbench('/', LAPTOP)
  await openStudio(page)
  await button(page, 'Start from a template').click()
  await page.locator('.gallery-row', { hasText: /RSI/ }).first().getByRole('button').last().click()
  await studioOf(page).locator('.studio-script-name', { hasText: 'RSI' }).waitFor()
  await runFirstBacktest(page)
  // Nothing in this test adds an indicator, so an RSI on the chart must have come with the
  // template.
  expect(await page.evaluate(() => workspaceState().indicators.map(({ type }) => type))).toContain('RSI')

  // The right edge is noted before the click, because the first trade lies in the past and the
  // chart has to move back to show it.
  const { rightEdgeTime } = await viewOf(page)
  await studioOf(page).locator('.report-trades tbody tr[tabindex]').first().click()
  await expect.poll(async () => (await viewOf(page)).rightEdgeTime).toBeLessThan(rightEdgeTime)

  const grip = (await studioOf(page)
    .getByRole('separator', { name: /Height/ })
    .boundingBox())!
  // Presses a little inside the handle, as its very corner may not react.
  await page.mouse.move(grip.x + 200, grip.y + 3)
  await page.mouse.down()
  // Drags to the top of the window, further than the studio may grow. The chart must shrink below
  // 200 pixels and yet stop above 150.
  await page.mouse.move(grip.x + 200, 0)
  await page.mouse.up()
  const chartHeight = async () => (await page.locator('.workbench__charts').boundingBox())!.height
  await expect.poll(chartHeight).toBeLessThan(200)
  expect(await chartHeight()).toBeGreaterThan(150)

  await signOut(page)
  await studioOf(page).waitFor({ state: 'detached' })
  // Reading the chart can fail while signing out replaces the page. The -1 stands for that case
  // and never equals 0, so the poll tries again.
  await expect.poll(() => markerCount(page).catch(() => -1)).toBe(0)
})

test('in a replay the backtest ends at the last revealed bar', async () => {
  const page = await openWorkbench('/', LAPTOP)
  await page.locator('[data-row="replay"]').click()
  await page.getByText('Choose the bar to start from').waitFor()
  await page.locator('.chart-container').click({ position: { x: 400, y: 300 } })
  await page.locator('.replay-controls').waitFor()
  await openStudio(page)
  // No line closes the position, so the trade is still open when the run ends and its row carries
  // the close of the last bar used.
  await editInStudio(page, 'strategy("Hold")\nstrategy.entry("L", strategy.long, 1)')
  await closeEditor(page)
  await runFirstBacktest(page)
  // The close is taken at the clip index and not at the end of the array, because the candles also
  // include bars that the replay has not revealed.
  const revealedClose = await page.evaluate(() => {
    const viewport = hostedChart.controller.getViewport()
    return viewport.getAllCandles().close[viewport.getClipIndex()]!
  })
  const [trade] = await exportedTrades(page)
  expect(trade).toContain(revealedClose.toFixed(2))
})
