/*
 * Checks that an open trade survives whatever else could take the chart. The first test buys in a
 * running question, takes one road after another through `takeRoad`, and compares the headings of
 * the dialogs met with those expected; then it leaves for good and looks for what was kept. The
 * others go through the training hub, the Arena and a review, and through a window that changes
 * its width. Staying or leaving has to end with the right trade or the former chart in view.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openProduct } from '#e2e/harness/openPage.ts'
import { exposeChart, openChart, showTimeframe, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { NINE_INSTRUMENTS, showGrid } from '#e2e/workbench/grid.ts'
import { openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'
import { button, buyHalf, endQuestion, playTo } from './finishQuestion.ts'

/**
 * This label does more than get clicked: `dialogOf` knows by it which dialog asks about the
 * training. The next two are headings, as `stayIfAsked` returns them.
 */
const STAY = 'Keep training'
const END = 'End this training?'
const LEAVE_ARENA = "Leave today's Arena?"

/** Ways that take the chart for something else, or its bars. */
const ROADS: Record<string, (page: Page) => Promise<unknown>> = {
  'the intraday view': (page) => page.keyboard.press('F5'),
  async 'another price adjustment'(page) {
    await page.locator('[data-row="settings"]').click()
    await page
      .getByRole('dialog')
      .getByRole('tab', { name: /^Chart/ })
      .click()
    await page.getByRole('combobox', { name: 'Adjusted prices' }).selectOption('none')
  },
  // The chart must have the focus first, since the digits and Enter go to whatever holds it.
  async 'another instrument'(page) {
    await page.locator('.chart-container').focus()
    await page.keyboard.type('000001')
    await page.keyboard.press('Enter')
  },
  'a replay': (page) => pressRow(page, 'replay'),
  'the end of training': (page) => button(page, 'Leave training').last().click(),
}

/**
 * The ending match takes both `dialog` and `alertdialog`. The button narrows it down, so that the
 * settings or the hub, open at the same time, are not meant.
 */
const dialogOf = (page: Page) => page.locator('[role$="dialog"]').filter({ has: button(page, STAY) })

/** Stays where the page asks. Returns the question, or null when there was none. An expected one may take its time. */
async function stayIfAsked(page: Page, isExpected: boolean): Promise<string | null> {
  const stay = button(page, STAY)
  // An expected question gets the default time, an unexpected one 1.5 seconds. Running out of time
  // gives null in both cases, so a missing question shows up as a difference in the final
  // comparison and not as an error here. The heading is read before the click that closes the
  // dialog.
  const asked = await stay.waitFor(isExpected ? {} : { timeout: 1500 }).then(
    () => dialogOf(page).getByRole('heading').innerText(),
    () => null,
  )
  if (asked !== null) await stay.click()
  return asked
}

/** Takes a road and comes back. Returns what was asked, or null when the road was closed or left the trade alone. */
async function takeRoad(page: Page, road: string, isExpected: boolean): Promise<string | null> {
  await ROADS[road]!(page)
  const asked = await stayIfAsked(page, isExpected)
  // Closes what a road may have left open, such as the settings. The text awaited next is the real
  // check: without the trade it does not appear, and the wait fails.
  await page.keyboard.press('Escape')
  await page.getByText(/^Long 50% · /).waitFor()
  return asked
}

const start = (page: Page) => button(page, 'Start').click()

/**
 * The button's label depends on how far the Arena has come, so this also leads back into one that
 * was left.
 */
async function startArena(page: Page): Promise<void> {
  await page.getByRole('button', { name: /^Today's Arena/ }).click()
  await page.getByRole('button', { name: /^(Start Arena|Start question 1|Go on)$/ }).click()
}

/** Trains on the instrument that the chart shows, from a bar in its middle. */
async function startOnChart(page: Page): Promise<void> {
  // The click on the chart counts as a choice only once the page asks for a bar, hence the wait
  // for its prompt.
  await button(page, 'Use this chart').click()
  await page.getByText('Choose the bar to start from').waitFor()
  await page.locator('.chart-container').click({ position: { x: 400, y: 150 } })
}

// In `asked`, a heading means that the road must ask, and null that it must not. A road that is
// not listed is not taken, as with the price adjustment for a visitor. The order of the keys is
// the order of travel.
test.each([
  {
    question: "a visitor's question",
    timeframe: '1w',
    begin: start,
    asked: { 'the intraday view': null, 'another instrument': END, 'a replay': END, 'the end of training': END },
  },
  {
    question: 'training on the own chart',
    account: 'fresh' as const,
    timeframe: '1d',
    begin: startOnChart,
    asked: {
      'the intraday view': null,
      'another price adjustment': END,
      'another instrument': END,
      'a replay': END,
      'the end of training': END,
    },
  },
  {
    question: 'a question of the service',
    account: 'fresh' as const,
    timeframe: '5m',
    begin: start,
    asked: {
      'the intraday view': null,
      'another price adjustment': null,
      'another instrument': END,
      'a replay': null,
      'the end of training': END,
    },
  },
  {
    question: "the day's question",
    account: 'fresh' as const,
    timeframe: '5m',
    begin: startArena,
    asked: {
      'the intraday view': null,
      'another price adjustment': null,
      'another instrument': LEAVE_ARENA,
      'a replay': null,
      'the end of training': LEAVE_ARENA,
    },
  },
])('no road away from $question loses its trade', async ({ account, timeframe, begin, asked }) => {
  // Without an account the spread adds nothing, so the option is absent, which makes the page a
  // visitor's.
  const page = await openProduct('/', {
    language: 'en',
    ...(account && { account }),
    prepare: (opened) => opened.addInitScript(exposeChart),
  })
  await waitForSeries(page)
  // Set before training, so that the wait after leaving can tell whether this timeframe came back.
  await showTimeframe(page, timeframe)
  await pressRow(page, 'training')
  await begin(page)
  await page.getByText(/^(Day|Bar) 0 of /).waitFor()
  await buyHalf(page)
  const found: Record<string, string | null> = {}
  // One road at a time, since they share the page and its trade: each starts from where the one
  // before was refused or undone. The results are compared together, so a failure shows the
  // outcome of the other roads too.
  for (const [road, question] of Object.entries(asked)) found[road] = await takeRoad(page, road, question !== null)
  expect(found).toEqual(asked)

  await button(page, 'Leave training').last().click()
  await dialogOf(page)
    .getByRole('button', { name: /^(End training|Leave)$/ })
    .click()
  await waitForSeries(page, { code: '600519', timeframe })
  // What remains depends on the kind of question. The Arena is entered again and must still hold
  // the trade. Training on the own chart, and a visitor's question, must leave exactly one entry
  // in the browser's storage, ended by hand with 0.5 still open, the half that was bought.
  if (begin === startArena) {
    await pressRow(page, 'training')
    await begin(page)
    await page.getByText(/^Long 50% · /).waitFor()
  } else if (begin === startOnChart || !account) {
    const archive = await page.evaluate(() =>
      Object.entries(localStorage).find(([key]) => key.includes('training-archive')),
    )
    expect(JSON.parse(archive![1])).toMatchObject([{ exitReason: 'manual', openSize: 0.5 }])
  }
})

test('the hub asks before a review or the Arena takes the chart, and a review gives it back to the Arena', async () => {
  const page = await openChart()
  await showTimeframe(page, '5m')
  await pressRow(page, 'training')
  await startArena(page)
  await page.getByText('Day 0 of 10').waitFor()
  // Plays to the day after the purchase, so the Arena question has a traded day behind it before
  // it ends.
  await playTo(page, (await buyHalf(page)) + 1)
  await endQuestion(page)
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  await button(page, 'New question').click()
  await page.getByText('Day 0 of 20').waitFor()
  await buyHalf(page)

  await page.locator('.drill-status__day').getByRole('button').last().click()
  const hub = page.getByRole('dialog', { name: 'Training' })
  await hub.getByRole('tab', { name: 'Mine' }).click()
  // The wait for the dialog to go matters: it has a "Keep training" button as well, and
  // `stayIfAsked` would otherwise find this one in place of the question it looks for.
  const tryAgain = async () => {
    await page.getByRole('button', { name: /^Try again, / }).click()
    const dialog = dialogOf(page).filter({ has: button(page, 'Start question') })
    await dialog.getByRole('button', { name: 'Start question' }).click()
    await dialog.waitFor({ state: 'hidden' })
  }
  await tryAgain()
  const atArena = await stayIfAsked(page, true)
  // Records that offer to go on are passed over, since a review needs a question that has ended.
  await hub.locator('.session-record').filter({ hasNotText: 'Go on' }).first().click()
  await button(page, 'Replay on chart').click()
  const atReview = await stayIfAsked(page, true)
  expect({ atArena, atReview }).toEqual({ atArena: END, atReview: END })
  await page.getByText(/^Long 50% · /).waitFor()

  await button(page, 'Replay on chart').click()
  // The same request as before, but accepted this time, so the running question gives way to the
  // review.
  await button(page, 'End training').click()
  await page.getByRole('group', { name: 'Review', exact: true }).waitFor()
  await pressRow(page, 'training')
  await page.getByRole('button', { name: /^Today's Arena/ }).click()
  await tryAgain()
  await page.getByText('Day 0 of 10').waitFor()
  // The chart from before the first question must return, although an Arena, a question and a
  // review have held it since.
  await button(page, 'Leave training').last().click()
  await waitForSeries(page, { code: '600519', timeframe: '5m' })
})

test('a question in a narrow window stands alone when that grows, and its end brings back the chart from before', async () => {
  const page = await openWorkbench()
  await showGrid(page, { rows: 1, cols: 2 }, NINE_INSTRUMENTS.slice(0, 2))
  // The second chart is made active because the first might be so by default; the last line can
  // then tell whether the choice was restored.
  await page.evaluate(() => workspaceState().setActiveChartIndex(1))
  const { height, width } = page.viewportSize()!
  await page.setViewportSize({ height, width: 700 })
  await page.locator('.bottom-bar').waitFor()
  const chart = page.locator('.chart-cell')
  await pressRow(page, 'training')
  await start(page)
  await page.getByText('Day 0 of 20').waitFor()
  await page.setViewportSize({ height, width })
  // The bottom bar marks the narrow layout. Only once it has gone does the count below speak for
  // the wide one.
  await page.locator('.bottom-bar').waitFor({ state: 'detached' })
  expect(await chart.count()).toBe(1)
  await button(page, 'Leave training').last().click()
  // Polled, because the second chart may appear a moment after training is left.
  await expect.poll(() => chart.count()).toBe(2)
  expect(await chart.nth(1).getAttribute('aria-current')).toBe('true')
})
