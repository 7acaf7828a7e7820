// A trader's whole day in one page, so that each piece meets what the others have left there.
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { pickerOf, resultsOf, rowOf } from '#e2e/watchlist/locate.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { arrive, closeWithEscape, DAY_TIMEOUT_MS, readScreen, recordRequests, signIn, signOut } from './anyDay.ts'
import * as day from './mondaySteps.ts'
import type { Language, Trader } from './Trader.ts'

/**
 * Each try of comeBack puts the stage's time this much further on, so that a page's last look for
 * news isn't too recent. The third try is two minutes after the start.
 */
const AWAY_MS = 40_000

/** Each language has a test file of its own, since the files share the cores. */
export function monday(language: Language): void {
  test(`Monday in ${language}`, { timeout: DAY_TIMEOUT_MS }, async () => {
    const stage = await OwnStage.open({ timeMs: day.MORNING_MS })
    // The first user does the day's work on both devices. The second signs in on the same desktop
    // page at the end, and must find none of it.
    const [ada, bob] = [await stage.registerAccount(), await stage.registerAccount()]
    const trader = await arrive(stage, { day: 'monday', language, device: 'desktop' })
    await signIn(trader, ada)

    // The order matters. layOutCharts clicks rows that buildWatchlist has added and needs the four
    // cells of splitIntoFour, and undoAndRedo counts on exactly what drawAndAnalyse has left.
    await day.buildWatchlist(trader)
    await day.splitIntoFour(trader)
    await day.layOutCharts(trader)
    await day.addIndicators(trader)
    await day.drawAndAnalyse(trader)
    await day.undoAndRedo(trader)
    await day.setAlerts(trader)
    await seeAlertsFire(trader, stage)
    await day.backtestOwnStrategy(trader)
    await day.goToTrade(trader)
    await day.sweepTwoInputs(trader)
    await day.publish(trader)
    await replayWithoutLaterBars(trader)

    // The phone joins while the desktop page stays open under the same account, which
    // changeOnBothSides needs.
    const onPhone = await arrive(stage, { day: 'monday', language, device: 'phone' })
    await findEverything(onPhone, ada)
    await changeOnBothSides(trader, onPhone, stage)
    await handOver(trader, ada, bob)
  })
}

async function seeAlertsFire(trader: Trader, stage: OwnStage): Promise<void> {
  const { page } = trader
  // From 10:00 to 12:00 in Shanghai, by which time the price has passed the level that setAlerts
  // has given.
  await stage.setTime(day.MORNING_MS + 2 * HOUR_MS)
  await page.getByRole('status').getByText('ETH/USDT').first().waitFor()
  // The index starts at 0, so this waits for the second triggered row: the price alert and the
  // indicator alert must both have fired.
  await page.locator('.alert-row').getByText(trader.words('Triggered')).nth(1).waitFor()
  await trader.look('fired')
  await trader.closeNotices()
}

async function replayWithoutLaterBars(trader: Trader): Promise<void> {
  const { page } = trader
  await trader.row('watchlist').click()
  await day.startReplay(trader)
  await day.stepThroughMonth(trader)
  // The three drawings and the analysis must still be there at the end of the replay, on the bars
  // it has reached.
  await day.waitForWork(page, { drawings: 3, hasChanLun: true })
  // A price or a change in the row would tell what comes after the replayed date. The code has no
  // digit of its own, so any digit here is a figure.
  expect(await rowOf(page, 'ETH/USDT').innerText()).not.toMatch(/\d/)
  await trader.see('The report is hidden during the replay')
  // count() doesn't wait, so it comes after the line that shows the report as hidden. Earlier it
  // could count a button that is about to go.
  expect(await page.getByTestId('backtest-export-btn').count()).toBe(0)
  // The second chart has the same instrument.
  await trader.see('This chart would show how the replay goes on.')
  await day.leaveReplay(trader)
  // The report was only hidden, and has to come back without another run.
  await page.getByTestId('backtest-report').waitFor()
}

async function findEverything(trader: Trader, account: TestAccount): Promise<void> {
  const { page } = trader
  await trader.row('me').click()
  await signIn(trader, account)
  await trader.row('chart').click()
  await waitForSeries(page, { code: 'ETH/USDT' })
  await day.waitForWork(page, { drawings: 3, hasChanLun: true })
  await trader.look('chart')

  await trader.closeNotices()
  await pressRow(page, 'alerts')
  // The word must come twice, with anything between, also line breaks, which [^] matches and a dot
  // would not. With a single fired alert the second repetition finds nothing, and the poll goes
  // on.
  const twoFired = new RegExp(`(?:${trader.words('Triggered').source}[^]*){2}`, 'm')
  // When one is missing, the page's own words tell what it shows in its place.
  await expect.poll(() => page.locator('.phone-page[data-active="true"]').innerText()).toMatch(twoFired)
  await trader.look('alerts')

  await trader.row('watchlist').click()
  for (const [name, codes] of Object.entries(day.GROUPS)) {
    // Each code is looked for under its own tab, so one that came over in the wrong group fails
    // here.
    await page.getByRole('tab', { name }).click()
    for (const code of codes) await rowOf(page, code).waitFor()
  }
  await trader.look('watchlist')

  await trader.row('chart').click()
  await trader.press('More')
  await trader.choose('strategy', 'Script gallery')
  await trader.find('tab', 'My scripts').click()
  await page.locator('.gallery-row', { hasText: day.SCRIPT_NAME }).waitFor()
  await trader.look('scripts')
  await closeWithEscape(page.locator('.script-gallery'))
}

async function changeOnBothSides(atDesk: Trader, onPhone: Trader, stage: OwnStage): Promise<void> {
  // Both pages add at the same time, each a different code, so a save that replaced the whole list
  // would lose the other's row.
  await Promise.all([day.addToWatchlist(atDesk, ['SOL/USDT']), addOnPhone(onPhone, 'GBP/USD')])
  const traders = [atDesk, onPhone]
  for (const trader of traders) await trader.find('tab', 'All').click()
  // The page's own clock is the start, since the stage has set the time and the test's process has
  // another.
  let timeMs = await atDesk.page.evaluate(() => Date.now())
  // A page looks for news when it comes to the front, unless it has just done so.
  const comeBack = async () => {
    await stage.setTime((timeMs += AWAY_MS))
    const countRows = async ({ page }: Trader) => {
      // The event is sent by hand, because neither page really leaves the front.
      await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
      // Counts the rows that have either code. A page that knows only its own change gives 1, and
      // one that has heard of the other's gives 2.
      return rowOf(page, 'SOL/USDT').or(rowOf(page, 'GBP/USD')).count()
    }
    return Promise.all(traders.map(countRows))
  }
  // Each try moves the stage by 40 seconds but waits only two real ones.
  await expect.poll(comeBack, { interval: 2000 }).toEqual([2, 2])
  for (const trader of traders) await trader.look('both-changes')
  // The hand-over starts only when every chart at the desk has its analysis, so there is something
  // to clear away.
  await atDesk.page.waitForFunction(() => gridCharts.every(({ controller }) => controller.getChanLunResult()))
}

/** There a pick closes the picker and shows the instrument's chart. */
async function addOnPhone(trader: Trader, code: string): Promise<void> {
  const { page } = trader
  await trader.row('watchlist').click()
  await page.locator('[data-guide-target="add-watchlist-btn"]').click()
  await pickerOf(page).getByRole('combobox').fill(code)
  await resultsOf(page).first().filter({ hasText: code }).click()
  await waitForSeries(page, { code })
  await trader.look('added')
  await trader.row('watchlist').click()
  await rowOf(page, code).waitFor()
}

async function handOver(trader: Trader, first: TestAccount, next: TestAccount): Promise<void> {
  const { page } = trader
  const own = [first.username, first.user.id, day.TEMPLATE_NAME, day.SCRIPT_NAME, ...Object.keys(day.GROUPS)]
  // A request can carry the code in its address, where the slash is written as %2F, so both
  // spellings are looked for.
  const traces = [...own, 'ETH/USDT', 'ETH%2FUSDT', 'EUR/USD', '600526']
  const tracesIn = (text: string) => traces.filter((trace) => text.includes(trace))
  await signOut(trader)
  await trader.look('signed-out')
  // Recording starts after the sign-out, whose own requests may still speak of the first user.
  const requests = recordRequests(page)
  await signIn(trader, next)
  await waitForSeries(page, { code: '600519' })
  // Zero drawings must be reported by a loaded chart. One that has no drawings state yet doesn't
  // pass.
  await day.waitForWork(page, { drawings: 0, hasChanLun: false })

  // These are functions, so that each screen opens only when its turn comes. The order counts:
  // Escape closes the dialog of the entry before it, and the code editor is opened from the
  // studio.
  const screens = [
    () => rowOf(page, '600519').waitFor(),
    () =>
      trader
        .row('alerts')
        .click()
        .then(() => trader.find('tab', 'History').click()),
    () =>
      trader
        .row('notifications')
        .click()
        .then(() => page.getByRole('dialog').waitFor()),
    () => page.keyboard.press('Escape').then(() => trader.choose('strategy', 'Script studio')),
    () => trader.press('Edit code').then(() => page.locator('.monaco-editor .view-lines').waitFor()),
  ]
  for (const [index, show] of screens.entries()) {
    await show()
    await trader.look(`next-user-${index}`)
    expect(tracesIn(await readScreen(page))).toEqual([])
  }
  // Comparing the filtered list with an empty one makes a failure print the requests that gave the
  // first user away.
  expect(requests.filter((request) => tracesIn(request).length > 0)).toEqual([])
}
