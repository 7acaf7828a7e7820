// The steps of a trader's Monday. They click and type, and read the charts' engines only to know when to go on.
import type { Page } from 'playwright'
import { untilDrawable } from '#e2e/drawings/drawingJourney.ts'
import { enterText } from '#e2e/harness/enterText.ts'
import { openPicker as openIndicators, rowOf as indicatorRowOf } from '#e2e/indicators/indicatorJourney.ts'
import { pickerOf, resultsOf, rowOf } from '#e2e/watchlist/locate.ts'
import { closeWithEscape } from './anyDay.ts'
import type { Trader } from './Trader.ts'

/** A Tuesday morning in Shanghai. The markets follow from the time alone. */
export const MORNING_MS = Date.parse('2026-03-03T10:00+08:00')
/** Ether stays below it for half an hour, and passes it within two hours. */
const ALERT_LEVEL = '4910'
/**
 * The names become tabs and the codes their rows. The phone looks for the same pairs later, and
 * the hand-over takes the names as traces of the first user.
 */
export const GROUPS = { Equities: ['600526', '00700', 'AAPL'], Macro: ['ETH/USDT', 'EUR/USD'] }
/**
 * The place in the list is the chart's index in the grid. Each code must also be in GROUPS,
 * because layOutCharts picks it from the watchlist. The first two share an instrument, which the
 * replay check in monday.ts relies on.
 */
const CHARTS = [
  { code: 'ETH/USDT', label: 'Daily' },
  { code: 'ETH/USDT', label: '4 h' },
  { code: '600526', label: 'Weekly' },
  { code: 'EUR/USD', label: '1 h' },
]
export const TEMPLATE_NAME = 'Morning set'
export const SCRIPT_NAME = 'Patient averages'
/**
 * From here to REPLAY_END are 31 days, and stepThroughMonth presses its key 31 times on the daily
 * chart. Change the dates and the count together.
 */
const REPLAY_START = '2026-01-05'
const REPLAY_END = '2026-02-05'

const cellOf = (page: Page, index: number) => page.locator('.chart-cell').nth(index)
const studioOf = (page: Page) => page.locator('.script-studio')

export async function buildWatchlist(trader: Trader): Promise<void> {
  const { page } = trader
  for (const [name, codes] of Object.entries(GROUPS)) {
    await trader.choose(page.locator('.watchlist .ks-panel-header [aria-haspopup="menu"]'), 'New group')
    await enterText(trader.find('textbox', 'Name'), name)
    // The new group must be the selected one before codes are added, or they could go to the group
    // that was open before.
    await page.getByRole('tab', { name, selected: true }).waitFor()
    await addToWatchlist(trader, codes)
  }
  // Leaves the list on the tab that has both groups, since layOutCharts clicks codes from each of
  // them.
  await trader.find('tab', 'All').click()
  await trader.look('watchlist')
}

export async function addToWatchlist(trader: Trader, codes: string[]): Promise<void> {
  const { page } = trader
  await page.locator('[data-guide-target="add-watchlist-btn"]').click()
  for (const code of codes) {
    await pickerOf(page).getByRole('combobox').fill(code)
    // The first result is taken, and only once it has the code. Results of the previous search may
    // still be on the screen, and the filter makes the click wait until they are replaced.
    await resultsOf(page).first().filter({ hasText: code }).click()
    // At the desk the picker stays open after a pick, so the next code can be typed as soon as
    // this row is there.
    await rowOf(page, code).waitFor()
  }
  await trader.look('picker')
  await closeWithEscape(pickerOf(page))
}

export async function splitIntoFour(trader: Trader): Promise<void> {
  const { page } = trader
  await trader.row('layout').click()
  await page.getByRole('menuitemradio', { name: '2×2' }).click()
  // Index 3 is the fourth cell, so the whole grid is there when this returns.
  await cellOf(page, 3).waitFor()
  await trader.look('new-grid')
}

export async function layOutCharts(trader: Trader): Promise<void> {
  const { page } = trader
  for (const [index, { code, label }] of CHARTS.entries()) {
    // A click on a watchlist row changes the active chart, so the cell has to be made active
    // first.
    await activate(page, index)
    await rowOf(page, code).click()
    // The header is found by its new code. The timeframe menu is therefore not opened before the
    // instrument has changed.
    const header = cellOf(page, index).locator('.chart-cell__header', { hasText: code })
    await trader.choose(header.locator('[aria-haspopup="menu"]'), label)
  }
  // Runs in the page and waits for all the charts at once, since the loop above doesn't wait for
  // their bars.
  await page.waitForFunction(() => gridCharts.every(({ session }) => session.freshness === 'fresh' && !session.loading))
  await trader.choose('display', 'Link charts')
  // The menu stays open after this choice and has to be closed by hand.
  await closeWithEscape(page.locator('.ks-menu'))
  // The steps that follow work on the first chart, while the loop has left the last one active.
  await activate(page, 0)
  await trader.look('four-charts')
}

export async function addIndicators(trader: Trader): Promise<void> {
  const { page } = trader
  const search = await openIndicators(page)
  for (const text of ['boll', 'macd']) {
    await search.fill(text)
    // Only a toggle that is still off matches, so the click can't switch an indicator off. The
    // search must leave exactly one such row, because Playwright refuses to click when several
    // match.
    await indicatorRowOf(page).locator('.indicator-row__toggle[aria-pressed="false"]').click()
  }
  await trader.look('indicators')
  await closeWithEscape(search)
  await trader.find('button', 'Open the settings of {name}', cellOf(page, 0)).hover()
  await trader.press('Save as template')
  // The text goes to whatever has the focus, and the line break at its end is pressed as Enter,
  // which confirms the name.
  await page.keyboard.type(`${TEMPLATE_NAME}\n`)
  await page.locator('.indicator-template-badge', { hasText: TEMPLATE_NAME }).first().waitFor()
  await trader.look('template')
}

export async function drawAndAnalyse(trader: Trader): Promise<void> {
  const { page } = trader
  // Waits until the chart takes drawings, and gives a function that turns a place on the chart
  // into the pair of numbers for the mouse.
  const at = await untilDrawable(page)
  // The places are the clicks that each tool needs to be complete: two for the line and the
  // retracement, one for the position.
  const tools = [
    { group: 'Lines', tool: 'Trend line', places: [at({ x: 60, y: 230 }), at({ x: 200, y: 150 })] },
    {
      group: 'Fibonacci and Gann',
      tool: 'Fibonacci retracement',
      places: [at({ x: 230, y: 120 }), at({ x: 320, y: 220 })],
    },
    { group: 'Measures', tool: 'Long position', places: [at({ x: 370, y: 180 })] },
  ]
  for (const [index, { group, tool, places }] of tools.entries()) {
    await trader.choose(trader.find('button', group, page.locator('[data-guide-target="drawing-toolbar"]')), tool)
    // While the menu is still there it could take the click that is meant for the chart.
    await page.getByRole('menu').waitFor({ state: 'detached' })
    for (const place of places) await page.mouse.click(...place)
    await trader.look(`drawing-${index}`)
    // Each drawing must be finished before the next tool is chosen. After the second round, for
    // instance, exactly two are expected.
    await waitForWork(page, { drawings: index + 1, hasChanLun: false })
  }
  await trader.choose('research', 'ChanLun')
  await waitForWork(page, { drawings: 3, hasChanLun: true })
  await trader.look('chanlun')
}

export async function undoAndRedo(trader: Trader): Promise<void> {
  const { page } = trader
  // Four undos for four actions, the latest first. The first one takes only the analysis away and
  // leaves three drawings, and the others remove one drawing each.
  for (const drawings of [3, 2, 1, 0]) {
    await page.keyboard.press('Control+z')
    await waitForWork(page, { drawings, hasChanLun: false })
  }
  await trader.look('undone')
  for (const steps of [1, 2, 3, 4]) {
    await page.keyboard.press('Control+y')
    // Redo goes the other way: 1, 2 and 3 drawings, and at the fourth step still 3, now with the
    // analysis. Waiting after each press shows that one press is one step.
    await waitForWork(page, { drawings: Math.min(steps, 3), hasChanLun: steps === 4 })
  }
  await trader.look('redone')
}

export async function setAlerts(trader: Trader): Promise<void> {
  const { page } = trader
  const panel = page.locator('.alerts-panel')
  const running = panel.locator('.alert-row').getByText(trader.words('Running'))
  const create = page.locator('[data-guide-target="alert-create-btn"]')
  await trader.row('alerts').click()
  await trader.press('Add price alert', panel)
  // The dialog opens with the focus in its price field. The locator is looked up anew at each use,
  // so the field must still have the focus when it is filled.
  const price = page.getByRole('dialog').locator('input:focus')
  await trader.look('price-alert')
  await price.fill(ALERT_LEVEL)
  await create.click()
  await running.waitFor()

  await trader.press('New alert', panel)
  await page.getByRole('dialog').getByRole('button', { name: /MACD/ }).click()
  // With bars of one minute, the two hours that seeAlertsFire skips hold 120 of them in which this
  // alert can fire.
  await trader.find('combobox', 'Timeframe').selectOption('1m')
  await trader.look('indicator-alert')
  await create.click()
  // The second running row, as the price alert already has the first.
  await running.nth(1).waitFor()
  await trader.look('alerts')
}

export async function backtestOwnStrategy(trader: Trader): Promise<void> {
  const { page } = trader
  await trader.choose('strategy', 'Script studio')
  await trader.press('Start from a template')
  const template = page.locator('.gallery-row', { hasText: 'MACD' }).first()
  await template.waitFor()
  await trader.look('templates')
  await template.getByRole('button').last().click()
  // The template's script must have arrived in the studio before its code is opened and changed.
  await studioOf(page).locator('.studio-script-name', { hasText: 'MACD' }).waitFor()
  await trader.look('studio')

  await trader.press('Edit code')
  await page.locator('.monaco-editor .view-lines').click()
  // Moves to the end of the code, so that the line typed next is added after the template's own
  // and doesn't split one of them.
  await page.keyboard.press('Control+End')
  await page.keyboard.type('\nplot(ta.sma(close, 50), "Trend")')
  await trader.look('editor')
  await page.keyboard.press('Control+S')
  await enterText(trader.find('textbox', 'Name', trader.find('dialog', 'Save script')), SCRIPT_NAME)
  await page.locator('.gallery-row', { hasText: SCRIPT_NAME }).waitFor()
  await trader.look('saved')
  // Saving leads to the gallery, which lies over the editor. Both are closed, in this order, to
  // get back to the run button of the studio.
  await closeWithEscape(page.locator('.script-gallery'))
  await page.locator('.se-code-modal__header > button').last().click()

  await studioOf(page).locator('[data-guide-target="run-btn"]').click()
  await page.locator('.ks-dialog__footer [type="submit"]').click()
  await studioOf(page).getByTestId('backtest-report').waitFor()
  await trader.look('report')
}

export async function goToTrade(trader: Trader): Promise<void> {
  const { page } = trader
  // Read before the click, because the chart may have moved by the time the click returns.
  const rightEdge = await page.evaluate(() => hostedChart.controller.getViewport().getRange().endTime)
  await studioOf(page).locator('.report-trades tbody tr[tabindex]').first().click()
  // The first trade lies before the end of the view, so going to it shows as an earlier right
  // edge. The edge is handed over as an argument, since the function runs in the page and can't
  // see this scope.
  await page.waitForFunction((time) => hostedChart.controller.getViewport().getRange().endTime < time, rightEdge)
  await trader.look('trade')
}

export async function sweepTwoInputs(trader: Trader): Promise<void> {
  const { page } = trader
  const dialog = page.locator('.optimizer')
  await page.getByTestId('optimizer-btn').click()
  await dialog.waitFor()
  await trader.look('optimizer')
  // Fills the first six number fields in their order in the dialog: the first gets 8 and the sixth
  // gets 4.
  for (const [index, value] of [8, 12, 2, 24, 28, 4].entries())
    await dialog.getByRole('spinbutton').nth(index).fill(String(value))
  await trader.press('Start optimization')
  // A trial click does everything but click. It waits until the button can be used, which means
  // that results are there, and leaves the script as it is.
  await trader.find('button', 'Apply to script: the best values').click({ trial: true })
  await trader.look('swept')
  await closeWithEscape(dialog)
}

export async function publish(trader: Trader): Promise<void> {
  const gallery = trader.page.locator('.script-gallery')
  await trader.choose('strategy', 'Script gallery')
  await trader.find('tab', 'My scripts').click()
  await trader.press('Publish to the community', gallery)
  await trader.look('publishing')
  await trader.press('Publish', gallery)
  // The script offers its management only once it is published, so this button is the sign of
  // success.
  await trader.find('button', 'Manage', gallery).waitFor()
  await trader.look('published')
  await closeWithEscape(gallery)
}

export async function startReplay(trader: Trader): Promise<void> {
  const { page } = trader
  await trader.row('replay').click()
  await page.locator('.scissors-hint').waitFor()
  await trader.look('scissors')
  // Any bar will do for the cut, as the exact start is set by date right after it.
  await page
    .locator('.chart-container')
    .first()
    .click({ position: { x: 300, y: 60 } })
  await page.locator('.replay-controls__date').click()
  await enterText(page.locator('.replay-date-jump input'), REPLAY_START)
  await page.locator('.replay-controls__date', { hasText: REPLAY_START }).waitFor()
  await trader.look('replay-start')
}

export async function stepThroughMonth(trader: Trader): Promise<void> {
  const { page } = trader
  // The presses don't wait for each other. The check of the date below covers them all: 31 days
  // after 5 January is 5 February, and a lost press would leave the replay short of it.
  for (let day = 0; day < 31; day++) await page.keyboard.press('Shift+ArrowRight')
  await page.locator('.replay-controls__date', { hasText: REPLAY_END }).waitFor()
  await trader.look('replay-end')
}

export async function leaveReplay(trader: Trader): Promise<void> {
  // The same row that starts the replay also ends it.
  await trader.row('replay').click()
  await trader.page.locator('.replay-bar').waitFor({ state: 'detached' })
  await trader.look('after-replay')
}

/**
 * Waits for the active chart to have exactly this work, no more and no less. Before the drawings
 * are loaded their count is undefined, which isn't equal to 0, so an unready chart never passes
 * for an empty one.
 */
export async function waitForWork(page: Page, work: { drawings: number; hasChanLun: boolean }): Promise<void> {
  await page.waitForFunction(
    ({ drawings, hasChanLun }) =>
      hostedChart.status.getState().drawings?.manager.exportDrawings().length === drawings &&
      Boolean(hostedChart.controller.getChanLunResult()) === hasChanLun,
    work,
  )
}

async function activate(page: Page, chartIndex: number): Promise<void> {
  // Close to the cell's upper edge, so that the click activates the chart without landing among
  // its bars and drawings.
  await cellOf(page, chartIndex).click({ position: { x: 300, y: 12 } })
}
