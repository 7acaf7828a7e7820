// The desktop program on the day before the markets open. It has all that the week has left, and keeps it to its owner.
import { text } from 'node:stream/consumers'
import type { Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { answersIn, ask } from '#e2e/agent/agentJourney.ts'
import { DesktopProcess, showInLanguage } from '#e2e/desktop/DesktopProcess.ts'
import { pickTool, untilDrawable } from '#e2e/drawings/drawingJourney.ts'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { photograph } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { finishQuestion } from '#e2e/training/finishQuestion.ts'
import { rowOf } from '#e2e/watchlist/locate.ts'
import { exposeCharts } from '#e2e/workbench/grid.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { arrive, closeWithEscape, DAY_TIMEOUT_MS, readScreen, recordRequests, signIn, signOut } from './anyDay.ts'
import { buildWatchlist, GROUPS, waitForWork } from './mondaySteps.ts'
import { Trader } from './Trader.ts'

/**
 * The code 600519 has to stay out of this list: handOver takes each of these codes as a trace of
 * the first user, and the next user's chart opens on 600519.
 */
const CHARTS = ['ETH/USDT', 'EUR/USD', '600526']
/**
 * The one chart that gets a trend line. lookAtWindow expects one drawing on it and none on the
 * other two.
 */
const DRAWN_ON = CHARTS[0]!
/**
 * The quantity is written as the holdings show it, and addHolding takes the comma out before
 * typing, so '1,300' is entered as 1300. That replaces the first comma alone, so a quantity of a
 * million or more would need another way.
 */
const HELD = { code: '600519', name: 'Lanchuan Spirits', quantity: '1,300', cost: '1980', since: '2026-03-02' }
/** The price stays far below it. */
const ALERT_LEVEL = '987654'
/**
 * These words do three jobs: they are asked, they are the name by which findWeek opens the
 * conversation, and they are a trace that the next user must not see.
 */
const QUESTION = 'How does the chart stand?'
const SCRIPT_NAME = 'Moving Average Crossover Strategy'
/** What the service has of each part of the week. */
const WEEK = [...Object.keys(GROUPS), 'trendLine', ALERT_LEVEL, QUESTION, SCRIPT_NAME, HELD.since, 'questionDays']

/** It runs at the real time, since nobody can set the clock of the desktop program's first page before it loads. */
test(
  'Sunday: the desktop program has the whole week, and nothing of it for the next user',
  async () => {
    const stage = await OwnStage.open()
    // The first account lives the week, and the second is the next user at the same desktop
    // program.
    const [ada, bob] = [await stage.registerAccount(), await stage.registerAccount()]
    const inBrowser = await arrive(stage, { day: 'sunday', language: 'en', device: 'desktop', account: ada })
    await spendWeek(inBrowser)
    const client = operationsClient(stage.address)
    const readStored = async () => JSON.stringify(await client.call(OPERATIONS_ROUTES.dataExport, { ...ada, body: {} }))
    // Polls the service until the export holds each part of the week. The desktop program starts
    // from what the service has, so opening it while something is still on its way would fail
    // findWeek for the wrong reason.
    await expect.poll(async () => missingIn(await readStored()), { interval: 1000 }).toEqual([])

    const atDesk = await openDesktop(stage)
    await signIn(atDesk, ada)
    await findWeek(atDesk)
    await exportWeek(atDesk)
    const windows = await openWindows(atDesk)
    // Leaves the next user signed in and the chart windows closed. findWindows begins by signing
    // that user out, so the two can't change places.
    await handOver(atDesk, windows, ada, bob)
    await findWindows(atDesk, ada)
  },
  DAY_TIMEOUT_MS,
)

/**
 * Returns the parts that the text lacks, rather than a yes or no, so a failed comparison with the
 * empty list names them. It looks for plain substrings, so a part must be written as the stored
 * JSON has it.
 */
const missingIn = (stored: string) => WEEK.filter((part) => !stored.includes(part))

/**
 * Makes each thing that WEEK and findWeek look for. The alert and the conversation come first,
 * while the chart still shows the instrument it had on arrival: findWeek expects the alert under
 * the name of HELD, and the watchlist then moves the chart to DRAWN_ON.
 */
async function spendWeek(trader: Trader): Promise<void> {
  const { page } = trader
  const panel = page.locator('.agent-panel')
  await trader.row('alerts').click()
  await trader.press('Add price alert')
  // Relies on the dialog putting the focus into the field for the price.
  await page.getByRole('dialog').locator('input:focus').fill(ALERT_LEVEL)
  await page.locator('[data-guide-target="alert-create-btn"]').click()
  await page.locator('.alert-row').getByText('Running').waitFor()
  await trader.row('agent').click()
  await ask(panel, QUESTION)
  await ask(panel, 'Write a strategy that buys when the 5-day average crosses above the 20-day one')
  // The inner question is answered first, and the button is then looked for in that answer. This
  // is the third answer of the conversation, and findWeek counts on there being three.
  await trader.find('button', 'Undo', await ask(panel, 'Save the strategy')).waitFor()

  await trader.row('watchlist').click()
  await buildWatchlist(trader)
  await rowOf(page, DRAWN_ON).click()
  await waitForSeries(page, { code: DRAWN_ON })
  const at = await untilDrawable(page)
  await pickTool(page, 'Lines', 'Trend line')
  // Two clicks, one after the other, are the two ends of the line. Each place is spread because
  // the mouse takes x and y as separate arguments.
  for (const place of [at({ x: 300, y: 150 }), at({ x: 500, y: 250 })]) await page.mouse.click(...place)
  await waitForWork(page, { drawings: 1, hasChanLun: false })
  await addHolding(trader)
  await finishQuestion(page)
  await page.locator('.drill-reveal').waitFor()
  await trader.look('question')
}

/** The holdings stay open beside the watchlist. */
async function addHolding(trader: Trader): Promise<void> {
  const { page } = trader
  await trader.find('tab', 'Holdings').click()
  await trader.press('Add holding')
  await page.getByLabel('Search stocks and funds').fill(HELD.code)
  // Enter takes a result of the search, so there has to be one before the key is pressed.
  await page.locator('.add-holding__row').first().waitFor()
  await page.keyboard.press('Enter')
  await trader.find('textbox', 'Quantity held').fill(HELD.quantity.replace(',', ''))
  await trader.find('textbox', 'Cost per unit ({currency})').fill(HELD.cost)
  await trader.find('textbox', 'As of').fill(HELD.since)
  // The button that opens the dialog and the one that confirms it have the same words, so this one
  // is looked for inside the dialog.
  await trader.press('Add holding', page.getByRole('dialog'))
  await page.locator('.holding-row', { hasText: HELD.name }).getByText(HELD.quantity).waitFor()
}

/**
 * Starts the desktop program against the servers of this stage, and wraps its first page in a
 * Trader, so that the steps written for the browser work on it too.
 */
async function openDesktop({ address }: OwnStage): Promise<Trader> {
  const { productOrigin, dataOrigin } = address
  const desktop = new DesktopProcess({ OPERATIONS_API_URL: productOrigin, KS_DATA_MARKET_URL: dataOrigin })
  // Registered before the start, so the process is closed also when the start or a later step
  // fails.
  onTestFinished(() => desktop.close())
  const main = await desktop.start()
  // An init script runs in pages that load after this call. Set on the context, it also reaches
  // the windows opened later, where untilShown reads the hosted chart.
  await main.context().addInitScript(exposeCharts)
  await showInLanguage(main, 'en')
  return new Trader(main, 'en', (name) => photograph(main, `sunday/${name}`))
}

async function findWeek(trader: Trader): Promise<void> {
  const { page } = trader
  const panel = page.locator('.agent-panel')
  await trader.find('tab', 'All').click()
  for (const [name, codes] of Object.entries(GROUPS)) {
    await page.getByRole('tab', { name }).click()
    for (const code of codes) await rowOf(page, code).waitFor()
  }
  await rowOf(page, DRAWN_ON).click()
  await waitForSeries(page, { code: DRAWN_ON })
  await waitForWork(page, { drawings: 1, hasChanLun: false })
  await trader.look('chart')
  await trader.find('tab', 'Holdings').click()
  await page.locator('.holding-row', { hasText: HELD.name }).getByText(HELD.quantity).waitFor()
  await trader.row('alerts').click()
  // The chart is on DRAWN_ON by now, and the alert belongs to another instrument, so it is looked
  // for among all alerts.
  await trader.find('tab', 'All').click()
  await page.locator('.alert-row--group', { hasText: HELD.name }).waitFor()
  await trader.look('alerts')

  await trader.row('agent').click()
  await trader.press('Conversations', panel)
  await trader.find('dialog', 'Conversations').getByRole('button', { name: QUESTION, exact: true }).click()
  // Counted from zero, this is the third answer: to the question, the strategy and its saving.
  await answersIn(panel).nth(2).waitFor()
  await trader.look('conversation')
  await trader.choose('strategy', 'Script gallery')
  await trader.find('tab', 'My scripts').click()
  await page.locator('.gallery-row', { hasText: SCRIPT_NAME }).waitFor()
  await trader.look('scripts')
  await closeWithEscape(page.locator('.script-gallery'))
  await trader.row('training').click()
  await trader.press('My records')
  await page.locator('.session-record').waitFor()
  await trader.look('records')
  await closeWithEscape(page.getByRole('dialog'))
}

async function exportWeek(trader: Trader): Promise<void> {
  const { page } = trader
  await trader.choose('account', 'Manage account')
  // The wait begins before the button is pressed, or a quick download could be over before anyone
  // listens.
  const download = page.waitForEvent('download')
  await trader.press('Export', page.locator('.account-modal'))
  const stored = await text(await (await download).createReadStream())
  // The same test that the service's own export passed at the start, now on the file that the
  // program hands out.
  expect(missingIn(stored)).toEqual([])
  await trader.see('Your data has been exported')
  await trader.look('export')
  await closeWithEscape(page.locator('.account-modal'))
}

async function openWindows(trader: Trader): Promise<Page[]> {
  const { page } = trader
  const windows: Page[] = []
  await trader.row('watchlist').click()
  await trader.find('tab', 'All').click()
  for (const code of CHARTS) {
    await rowOf(page, code).click()
    // The main chart must have arrived at the code before the pop-out is pressed, because the new
    // window is expected to show that same code.
    await untilShown(page, code)
    const opened = page.context().waitForEvent('page')
    await trader.row('pop-out').click()
    windows.push(await opened)
    await lookAtWindow(windows.at(-1)!, code)
    // The next round chooses its chart on the main page, which draws again only when it is in
    // front.
    await page.bringToFront()
  }
  return windows
}

/** A page that isn't in front draws nothing, and a journey would wait for its chart in vain. */
async function lookAtWindow(window: Page, code: string): Promise<void> {
  await window.bringToFront()
  await window.locator('.chart-window-bar').waitFor()
  await untilShown(window, code)
  await waitForWork(window, { drawings: code === DRAWN_ON ? 1 : 0, hasChanLun: false })
  // The slash would make a folder of the first part, so ETH/USDT is photographed as
  // window-ETHUSDT.
  await photograph(window, `sunday/window-${code.replace('/', '')}`)
}

/** A chart may know a share by its code and its market. */
async function untilShown(page: Page, code: string): Promise<void> {
  // The function runs inside the page and can't see the variables of this file, so the code is
  // handed over as an argument. Until there is a chart with a symbol the expression is undefined,
  // and the wait goes on.
  await page.waitForFunction((text) => globalThis.hostedChart?.session.symbol?.code.startsWith(text), code)
  await waitForSeries(page)
}

/**
 * Signs the first user out and the next one in, then reads the watchlist, the alerts and the agent
 * for anything of the first. It also checks the requests sent since the sign-out, and that no
 * chart window is left.
 */
async function handOver(trader: Trader, windows: Page[], first: TestAccount, next: TestAccount): Promise<void> {
  const { page } = trader
  const own = [first.username, first.user.id, SCRIPT_NAME, QUESTION, ...Object.keys(GROUPS)]
  // Requests carry codes in encoded form, so ETH/USDT is also looked for as ETH%2FUSDT.
  const traces = [...own, ...CHARTS, ...CHARTS.map(encodeURIComponent)]
  const tracesIn = (text: string) => traces.filter((trace) => text.includes(trace))
  // The waits are set up before signing out, since the sign-out is what closes the windows.
  const closed = windows.map((window) => window.waitForEvent('close'))
  await signOut(trader)
  await Promise.all(closed)
  // Recording starts after the first user is out. The requests of the first session rightly name
  // that user's things and would fail the check below.
  const requests = recordRequests(page)
  await signIn(trader, next)
  await waitForSeries(page, { code: '600519' })
  await waitForWork(page, { drawings: 0, hasChanLun: false })
  const readAll = async (name: string) => {
    await trader.look(`next-user-${name}`)
    expect(tracesIn(await readScreen(page))).toEqual([])
  }
  await rowOf(page, '600519').waitFor()
  await readAll('watchlist')
  await trader.row('alerts').click()
  await trader.see('No alerts on {name}')
  await readAll('alerts')
  await trader.row('agent').click()
  await trader.find('button', 'Conversations', page.locator('.agent-panel')).waitFor()
  await readAll('agent')
  // Compares the offending requests themselves with an empty list, so a failure shows which they
  // were.
  expect(requests.filter((request) => tracesIn(request).length > 0)).toEqual([])
  // The one page left is the main one.
  expect(page.context().pages()).toHaveLength(1)
}

/** They open in any order, and each in front of the others. */
async function findWindows(trader: Trader, account: TestAccount): Promise<void> {
  const { page } = trader
  await signOut(trader)
  await signIn(trader, account)
  // Looks through the open pages anew at each call, so the poll below notices windows as they
  // appear. The main page has no symbol by symbolInAddress, and an empty text starts with none of
  // the codes.
  const windowOf = (code: string) =>
    page
      .context()
      .pages()
      .find((window) => symbolInAddress(window).startsWith(code))
  await expect.poll(() => CHARTS.filter((code) => !windowOf(code))).toEqual([])
  const windows = CHARTS.map((code) => ({ code, window: windowOf(code)! }))
  // All windows have to be up before the first is looked at. One that opened later would come to
  // the front and stop the drawing of the one being read.
  for (const { window } of windows) await window.locator('.chart-window-bar').waitFor()
  for (const { code, window } of windows) await lookAtWindow(window, code)
}

/**
 * Gives ETH/USDT for an address with mode=chart and symbol=ETH%2FUSDT, as the query is decoded on
 * reading. For another mode, or without a symbol, it gives an empty text.
 */
function symbolInAddress(window: Page): string {
  const query = new URL(window.url()).searchParams
  return (query.get('mode') === 'chart' && query.get('symbol')) || ''
}
