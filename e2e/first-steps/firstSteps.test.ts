/*
 * Follows the list of first steps from its first offer to the survey after it, and checks how it
 * shares the screen with the agent, dialogs and a second tab. The main journey walks through
 * `DEEDS`: it starts each task from the list, lets the deed carry it out and reads the new count
 * on the button, so every deed must leave that button free to click. `expectRingOn` checks that
 * the guide's ring lies on the control that a task points at. The last test covers What's New on a
 * stage of its own, because it has to move the time.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { pickTool, untilDrawable } from '#e2e/drawings/drawingJourney.ts'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openAccountDialog, openTabBeside, untilOpen } from '#e2e/start/visitor.ts'
import { pickerOf, resultsOf } from '#e2e/watchlist/locate.ts'
import { exposeCharts } from '#e2e/workbench/grid.ts'
import { chooseFromMenu, openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { LISTED_TASKS } from '#features/first-steps/firstRunTasks.ts'
import { NEWEST_RELEASE_ID } from '#features/whats-new/whatsNewStore.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/**
 * Several elements may carry the same target, and without `first` a click or a measurement would
 * then fail.
 */
const control = (page: Page, target: string) => page.locator(`[data-guide-target="${target}"]`).first()
const listOf = (page: Page) => page.getByRole('dialog', { name: 'First steps' })

async function expectRingOn(page: Page, target: string): Promise<void> {
  const offset = async () => {
    const [ring, box] = [await page.locator('.guide-ring').boundingBox(), await control(page, target).boundingBox()]
    // The distance between the two centres, so the ring may be larger than its control. Centres at
    // (100, 50) and (102, 51) are about 2.2 pixels apart, which passes. Polling lets a ring that
    // is still moving arrive.
    return Math.hypot(
      ring!.x + ring!.width / 2 - box!.x - box!.width / 2,
      ring!.y + ring!.height / 2 - box!.y - box!.height / 2,
    )
  }
  await expect.poll(offset, { message: `the ring lies on ${target}` }).toBeLessThan(3)
}

async function pickFirstMatch(page: Page, text: string): Promise<void> {
  await pickerOf(page).getByRole('combobox').fill(text)
  await resultsOf(page).first().click()
  // Escape is pressed anew at each poll until the picker has gone, so one press that doesn't close
  // it does no harm.
  await expect.poll(() => page.keyboard.press('Escape').then(() => pickerOf(page).count())).toBe(0)
}

/** By label, what a newcomer does once the task has been started. */
const DEEDS: Record<string, (page: Page) => Promise<unknown>> = {
  async 'Open an instrument'(page) {
    await pickFirstMatch(page, 'eth')
  },
  async 'Add to the watchlist'(page) {
    await expectRingOn(page, 'add-watchlist-btn')
    await control(page, 'add-watchlist-btn').click()
    await pickFirstMatch(page, 'eth')
  },
  async 'Draw a trend line'(page) {
    await expectRingOn(page, 'trendline-btn')
    const toWindow = await untilDrawable(page)
    await pickTool(page, 'Lines', 'Trend line')
    await page.mouse.click(...toWindow({ x: 200, y: 300 }))
    await page.mouse.click(...toWindow({ x: 400, y: 200 }))
  },
  async 'Add an indicator'(page) {
    await control(page, 'indicator-choice').click()
    await page.keyboard.press('Escape')
  },
  async 'Create an alert'(page) {
    await expectRingOn(page, 'alerts-tab')
    await page.getByRole('button', { name: 'New alert' }).first().click()
    await page.getByRole('button', { name: 'Add MACD' }).click()
    await control(page, 'alert-create-btn').click()
  },
  async 'Invert the price scale'(page) {
    await expectRingOn(page, 'invert-scale-btn')
    await control(page, 'invert-scale-btn').click()
    await page.keyboard.press('Escape')
  },
  async 'Rank strategies'(page) {
    const settings = page.getByRole('dialog').filter({ has: page.locator('.scan-settings') })
    await settings.locator('.ks-btn--primary').click()
    // The next line takes the first "Close" in whatever dialog is open, so the settings must be
    // gone before it looks.
    await settings.waitFor({ state: 'detached' })
    await page.getByRole('dialog').getByRole('button', { name: 'Close' }).first().click()
  },
  async 'Run a template'(page) {
    await expectRingOn(page, 'start-from-template')
    await control(page, 'start-from-template').click()
    await page.locator('.gallery-row', { hasText: 'MACD' }).first().getByRole('button').last().click()
    // The template has to be in the studio before it is run.
    await page.locator('.studio-script-name', { hasText: 'MACD' }).waitFor()
    await control(page, 'run-btn').click()
    await page.locator('.ks-dialog__footer [type="submit"]').click()
    await page.getByTestId('backtest-report').waitFor()
    await page.getByRole('button', { name: 'Close the studio' }).click()
  },
  async 'Look at the market'(page) {
    // Starting the task from the list already does it, so this deed only waits for the view. The
    // order flow and the Dragon-Tiger list work alike.
    await page.locator('.market-tab').waitFor()
  },
  async 'Open the order flow'(page) {
    await page.getByRole('tab', { name: 'Flow', selected: true }).waitFor()
  },
  async 'See the Dragon-Tiger list'(page) {
    await page.locator('.rankings').waitFor()
  },
  async 'Ask the Agent'(page) {
    const composer = page.locator('.agent-panel textarea')
    await composer.fill('How does the chart stand?')
    await composer.press('Enter')
    // One turn in the panel is enough. The journey doesn't wait for the answer to end.
    await page.locator('.agent-panel [data-turn-id]').waitFor()
  },
  async 'Review the day'(page) {
    await page.locator('#review-floating-window').waitFor()
    await page.keyboard.press('Escape')
  },
  async 'Replay the past'(page) {
    await expectRingOn(page, 'replay-btn')
    await page.mouse.click(600, 300)
  },
  async 'Show several charts'(page) {
    await expectRingOn(page, 'layout-selector-btn')
    await page.getByRole('menuitemradio').nth(1).click()
  },
}

/** The list waits until the tour has ended, and for the next start, since only one thing opens by itself. */
async function openAfterTour(): Promise<Page> {
  const page = await openWorkbench('/', { account: await operationsClient().register() })
  await page.locator('.first-minute').getByRole('button', { name: 'Not now' }).click()
  await page.reload()
  await untilOpen(page)
  await listOf(page).waitFor()
  return page
}

test('a newcomer is offered the list once, finishes it, and is asked the survey at the next start', async () => {
  const page = await openAfterTour()
  const parts = [listOf(page), page.locator('.right-panel'), page.locator('.watchlist-row').last()]
  // The list may not begin left of the right panel, where it would cover the price axis, nor above
  // the end of the last watchlist row. With a row at 300 that is 28 high, the list must begin at
  // 328 or lower.
  const isClearOf = async () => {
    const [list, panel, lastRow] = await Promise.all(parts.map((part) => part.boundingBox()))
    return { priceAxis: list!.x >= panel!.x, watchlist: list!.y >= lastRow!.y + lastRow!.height }
  }
  await expect.poll(isClearOf).toEqual({ priceAxis: true, watchlist: true })
  const rows = listOf(page).locator('[data-done]')
  // At first the list shows just some of the tasks, whether done or not. The button below brings
  // out the rest, which the loop needs to find each one by its label.
  expect(await rows.count()).toBeLessThan(LISTED_TASKS.length)
  await listOf(page)
    .getByRole('button', { name: /^All \d+ steps/ })
    .click()
  await expect.poll(() => rows.count()).toBe(LISTED_TASKS.length)
  await page.keyboard.press('Escape')
  // Entries come in the order in which they are written, so the index is also the number of tasks
  // done before. At the third deed the button must read 2 of all, and two rows must be ticked.
  for (const [done, [label, act]] of Object.entries(DEEDS).entries()) {
    await page.getByRole('button', { name: `First steps ${done}/${LISTED_TASKS.length}` }).click()
    expect(await listOf(page).locator('[data-done="true"]').count()).toBe(done)
    await listOf(page).locator('[data-done="false"]', { hasText: label }).click()
    await act(page)
  }
  // The `\1` repeats the first number, so the name matches only when all are done. A listed task
  // without a deed would make this wait fail.
  await page.getByRole('button', { name: /^First steps (\d+)\/\1$/ }).click()
  await page.getByText('All done.').waitFor()

  await page.reload()
  const survey = page.getByRole('dialog', { name: 'Three short questions' })
  // "Crypto" comes after "A-shares" and replaces it, as the request below shows.
  for (const name of ['Over 5 years', 'A-shares', 'Crypto', 'Elsewhere'])
    await survey.getByRole('button', { name }).click()
  // Nothing is clicked first, so the choice of "Elsewhere" must have put the focus into its text
  // field. The spaces around the text must not be sent.
  await page.keyboard.type(' a forum ')
  // The wait begins before the click, or a quick request could be missed.
  const sent = page.waitForRequest(`**${OPERATIONS_ROUTES.profileSurvey}`)
  await survey.getByRole('button', { name: 'Save answers' }).click()
  expect((await sent).postDataJSON()).toEqual({
    experience: 'veteran',
    market: 'crypto',
    referralSource: 'other',
    referralSourceOther: 'a forum',
  })
  await survey.waitFor({ state: 'detached' })
  expect(await page.getByRole('button', { name: /^First steps/ }).count()).toBe(0)
})

test('the list gives way to the agent, whose composer stands in the same place', async () => {
  const page = await openAfterTour()
  await page.keyboard.press('Alt+a')
  await page.locator('.agent-panel textarea').click()
  await listOf(page).waitFor({ state: 'detached' })
})

test('the list gives way to a dialog that opens without a click, and goes for good when that is wanted', async () => {
  const page = await openWorkbench()
  await chooseFromMenu(page, 'help', 'First steps')
  await listOf(page).waitFor()
  const dialog = await openAccountDialog(page)
  await listOf(page).waitFor({ state: 'detached' })
  await dialog.locator('.ks-dialog__close').click()
  await dialog.waitFor({ state: 'detached' })
  const button = page.getByRole('button', { name: /^First steps/ })
  await button.click()
  // "Later" closes the list but keeps its button, which is clicked again right after. "Don't show
  // again" takes the button away too.
  await listOf(page).getByRole('button', { name: 'Later' }).click()
  await button.click()
  await listOf(page).getByRole('button', { name: "Don't show again" }).click()
  await button.waitFor({ state: 'detached' })
})

test('what two tabs tick adds up', async () => {
  const page = await openWorkbench()
  // An init script runs only in documents that load after it was added, so it must come before the
  // second tab opens.
  await page.context().addInitScript(exposeCharts)
  const other = await openTabBeside(page)
  await untilOpen(other)
  await waitForSeries(other)
  await control(other, 'layout-selector-btn').click()
  // Each tab does a different task at the same moment. Both must then count two, which fails if
  // one tab's tick overwrites the other's or doesn't reach it.
  await Promise.all([chooseFromMenu(page, 'display', 'Invert scale'), other.getByRole('menuitemradio').nth(1).click()])
  const count = (tab: Page) => tab.getByRole('button', { name: /^First steps 2\// }).waitFor()
  await Promise.all([page, other].map(count))
})

test('the ring follows its control through the zoom, and goes when the control does', async () => {
  const page = await openWorkbench()
  await chooseFromMenu(page, 'help', 'First steps')
  await listOf(page).getByRole('button', { name: 'Invert the price scale' }).click()
  // The control moves and changes its size with the zoom, once smaller and once larger, and the
  // ring has to be on it again each time.
  for (const percent of [80, 150]) {
    await page.evaluate((zoom) => workspaceState().setUiZoom(zoom), percent)
    await expectRingOn(page, 'invert-scale-btn')
  }
  await page.keyboard.press('Escape')
  await page.locator('.guide-ring').waitFor({ state: 'detached' })
})

test("What's New opens once for an account that is older than the release, and remembers what was read", async () => {
  // The account is made two days before the release and the visit comes three days after it, so
  // the account is five days old by then. The time must be moved before the page opens, since the
  // page takes its clock from the stage.
  const stage = await OwnStage.open({ timeMs: Date.parse(NEWEST_RELEASE_ID) - 2 * DAY_MS })
  const account = await stage.registerAccount()
  await stage.setTime(Date.parse(NEWEST_RELEASE_ID) + 3 * DAY_MS)
  const page = await stage.openProduct('/', { language: 'en', account })
  const dialog = page.getByRole('dialog', { name: "What's new" })
  const firstCard = dialog.locator('section').last().locator('article').first()
  await firstCard.getByText('New', { exact: true }).waitFor()
  await dialog.getByText('Draw on the chart').scrollIntoViewIfNeeded()
  // Without a video the comparison is with `undefined`, so this goes on waiting until one is there
  // and plays.
  await page.waitForFunction(() => document.querySelector('video')?.paused === false)
  expect(await dialog.getByText('Invite friends').count()).toBe(0)

  await page.reload()
  await untilOpen(page)
  await chooseFromMenu(page, 'help', "What's new")
  // The same locator finds the card again after the reload, now marked as read.
  await firstCard.getByText('Read', { exact: true }).waitFor()
})
