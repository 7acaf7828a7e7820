// The evening after the week's last close, and the Monday for which it was planned. At the desk, all is done by keyboard.
import { test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { arrive, closeWithEscape, DAY_TIMEOUT_MS } from './anyDay.ts'
import { Keyboard } from './Keyboard.ts'
import type { Trader } from './Trader.ts'

/** The day's figures are final by then. The markets follow from the time alone, and so do all prices below. */
const EVENING_MS = Date.parse('2026-03-06T20:10+08:00')
/**
 * The clock is moved here only once the alerts are set and the phone shows them.
 */
const MONDAY_MS = Date.parse('2026-03-09T10:30+08:00')
/**
 * Dates are typed without separators as month, day and year: this one is 2 March 2026, the Monday
 * of that week.
 */
const HELD = { code: '600519', quantity: '1000', cost: '1980', since: '03022026' }
/**
 * Sold on Thursday, the day before the evening of the test: 1000 - 300 leaves the 700 shares on
 * which Friday's profit is counted.
 */
const SALE = { price: '2010', quantity: '300', date: '03052026' }
/** The 700 shares that are left have gained 4.38 each. Every screen says so. */
const PROFIT_OF_DAY = '3,066.00'
/** It passes both levels on Monday morning. */
const PLANNED = { name: 'Yansong Securities', code: '600869.SH', levels: ['24.33', '24.57'] }

const reviewOf = ({ page }: Trader) => page.locator('#review-floating-window')
const stepOf = (trader: Trader, name: string) => reviewOf(trader).locator('.review-nav__stop', { hasText: name })
const planOf = (trader: Trader) => reviewOf(trader).locator('.plan-row', { hasText: PLANNED.name })

test(
  'Friday: an evening becomes a plan, whose prices speak up on Monday',
  async () => {
    const stage = await OwnStage.open({ timeMs: EVENING_MS })
    // Desk and phone share this account, which is how the alerts set on one appear on the other.
    const account = await stage.registerAccount()
    const atDesk = await arrive(stage, { day: 'friday', language: 'en', device: 'desktop', account })
    const keyboard = new Keyboard(atDesk.page)
    // The order matters. The canvas and the review count the holding recorded first, the plan has
    // a row for the stock marked in the review, and the alerts start from that row.
    await recordTrades(atDesk, keyboard)
    await runCanvas(atDesk, keyboard)
    await reviewDay(atDesk, keyboard)
    await writePlan(atDesk, keyboard)
    await setAlerts(atDesk, keyboard)

    const onPhone = await arrive(stage, { day: 'friday', language: 'en', device: 'phone', account })
    // The list of all, since a phone need not show the desk's chart.
    await pressRow(onPhone.page, 'alerts')
    await onPhone.find('tab', 'All').click()
    const planned = onPhone.page.locator('.alert-row', { hasText: PLANNED.name })
    await planned.getByText('2 on').waitFor()
    // Both alerts were seen switched on before the clock moves, so "2 triggered" is a change that
    // reached the open page.
    await stage.setTime(MONDAY_MS)
    await planned.getByText('2 triggered').waitFor()
    await onPhone.look('monday')
    // Counted from 0, so this waits for the second triggered row. The desk has not been reloaded
    // either.
    await atDesk.page.locator('.alert-row').getByText('Triggered').nth(1).waitFor()
    await atDesk.look('monday')
    await findPlan(atDesk, keyboard)
  },
  DAY_TIMEOUT_MS,
)

async function recordTrades(trader: Trader, keyboard: Keyboard): Promise<void> {
  const { page } = trader
  const holding = page.locator('.holding-row', { hasText: 'Lanchuan Spirits' })
  // The row of tabs is a single stop of Tab. Any of its tabs will do here, and the arrow key then
  // leads to the right one.
  await keyboard.reach(page.locator('.watchlist [role="tab"]'))
  await keyboard.reach(trader.find('tab', 'Holdings'), 'ArrowRight')
  await keyboard.choose(trader.find('button', 'Add holding'))
  await keyboard.fill(page.getByLabel('Search stocks and funds'), HELD.code)
  // Enter takes a search result, so one must be there before it is pressed.
  await page.locator('.add-holding__row').first().waitFor()
  await page.keyboard.press('Enter')
  await keyboard.fill(trader.find('textbox', 'Quantity held'), HELD.quantity)
  await keyboard.fill(trader.find('textbox', 'Cost per unit ({currency})'), HELD.cost)
  await keyboard.fill(trader.find('textbox', 'As of'), HELD.since)
  await page.keyboard.press('Enter')
  await holding.getByText('1,000').waitFor()

  await keyboard.choose(holding.locator('[aria-haspopup="menu"]'))
  await keyboard.choose(trader.find('menuitem', 'Record sale'), 'ArrowDown')
  // A locator is looked up anew at each use, so it can stay the same while the dialog changes. It
  // keeps the fields apart from others with similar names on the page.
  const ledger = page.getByRole('dialog')
  await keyboard.fill(trader.find('textbox', 'Price ({currency})', ledger), SALE.price)
  await keyboard.fill(trader.find('textbox', 'Quantity', ledger), SALE.quantity)
  await keyboard.fill(trader.find('textbox', 'Date', ledger), SALE.date)
  await page.keyboard.press('Enter')
  await trader.find('button', 'Edit {label} of {date}', ledger).waitFor()
  await trader.look('ledger')
  await closeWithEscape(ledger)
  // `exact` keeps a longer number that contains 700 from passing.
  await holding.getByText('700', { exact: true }).waitFor()
  // 700 × 4.38 = 3,066.00. The plus sign belongs to the holdings; the canvas below writes the same
  // sum with the currency and no sign.
  await page.locator('.holdings-total').getByText(`+${PROFIT_OF_DAY}`).waitFor()
}

async function runCanvas(trader: Trader, keyboard: Keyboard): Promise<void> {
  const review = reviewOf(trader)
  await openFromRail(trader, keyboard, 'review')
  await keyboard.choose(trader.find('button', 'Run', review.locator('.canvas-card', { hasText: 'My holdings' })))
  await review.locator('.canvas-answer').getByText(`CNY ${PROFIT_OF_DAY}`, { exact: true }).waitFor()
  await trader.look('canvas')
}

async function reviewDay(trader: Trader, keyboard: Keyboard): Promise<void> {
  const { page } = trader
  const review = reviewOf(trader)
  // Tab stops only at the chosen radio button of a group, here Canvas. The arrow key moves on to
  // Steps and chooses it.
  await keyboard.reach(trader.find('radio', 'Canvas', review), 'Shift+Tab')
  await keyboard.reach(trader.find('radio', 'Steps', review), 'ArrowLeft')
  await keyboard.choose(stepOf(trader, 'Holdings'))
  await review.locator('.holdings-summary').getByText(`+${PROFIT_OF_DAY}`).waitFor()
  await trader.look('holdings')
  await openStep(trader, keyboard, 'Market')
  await keyboard.reach(review.getByRole('checkbox'))
  // Enter does not tick a checkbox, so `choose` would not do here.
  await page.keyboard.press('Space')
  await openStep(trader, keyboard, 'Dragon-Tiger')
  const stock = review.locator('.watchable', { hasText: PLANNED.name })
  // The marks of the list are one stop of Tab too: first any of them, then down to the stock.
  await keyboard.reach(review.locator('.watchable__button'))
  await keyboard.choose(stock.locator('.watchable__button'), 'ArrowDown')
  await review.locator('.watch-dock').getByText(PLANNED.name).waitFor()
  await trader.look('dragon')
}

async function writePlan(trader: Trader, keyboard: Keyboard): Promise<void> {
  const plan = planOf(trader)
  await openStep(trader, keyboard, 'Battle plan')
  await keyboard.choose(trader.find('button', 'Core', plan))
  await keyboard.fill(plan.getByPlaceholder('Price'), PLANNED.levels.join(' / '))
  await keyboard.fill(plan.getByPlaceholder('Condition'), 'Volume above Friday')
  await trader.look('plan')
  await keyboard.choose(trader.find('button', 'Complete review', reviewOf(trader)), 'Shift+Tab')
  // The completed plan reads as one line of text: "Core · Price 24.33 / 24.57 · Volume above
  // Friday".
  await plan.getByText(`Core · Price ${PLANNED.levels.join(' / ')} · Volume above Friday`).waitFor()
}

async function setAlerts(trader: Trader, keyboard: Keyboard): Promise<void> {
  const { page } = trader
  await keyboard.choose(trader.find('button', 'Show {name} on the chart', planOf(trader)))
  // The form for an alert is given a price but no code, so the chart must have changed to the
  // stock before it is opened.
  await waitForSeries(page, { code: PLANNED.code })
  await closeWithEscape(reviewOf(trader))
  await openFromRail(trader, keyboard, 'alerts')
  const panel = page.locator('.alerts-panel')
  for (const [index, level] of PLANNED.levels.entries()) {
    await keyboard.choose(trader.find('button', 'Add price alert', panel))
    // The dialog puts the focus into its field by itself. Keys typed before that would go
    // elsewhere.
    await page.getByRole('dialog').locator('input:focus').waitFor()
    await page.keyboard.type(level)
    await page.keyboard.press('Enter')
    // The first pass waits for one running alert and the second for two, so an alert left from the
    // first pass cannot stand in for the second.
    await panel.locator('.alert-row').getByText('Running').nth(index).waitFor()
  }
  await trader.look('alerts')
}

async function findPlan(trader: Trader, keyboard: Keyboard): Promise<void> {
  await openFromRail(trader, keyboard, 'review')
  // It is Monday now, so Friday's review has to be asked for by its date.
  await keyboard.fill(reviewOf(trader).getByLabel('Date of the review'), '03062026')
  // The steps follow the date field, so the way leads forward here, unlike in the other calls.
  await openStep(trader, keyboard, 'Battle plan', 'Tab')
  await planOf(trader).getByText('Core · Price').waitFor()
  await trader.look('monday-plan')
}

/** The rail is one stop of Tab, and so are the steps of the review. */
async function openFromRail(trader: Trader, keyboard: Keyboard, id: string): Promise<void> {
  await keyboard.reach(trader.page.locator('.rail button'), 'Shift+Tab')
  // The focus may enter at any button of the rail. From the first one, ArrowDown reaches every row
  // without having to wrap around.
  await trader.page.keyboard.press('Home')
  await keyboard.choose(trader.row(id), 'ArrowDown')
}

async function openStep(trader: Trader, keyboard: Keyboard, name: string, way = 'Shift+Tab'): Promise<void> {
  // Any step will do to enter the list; Home and ArrowDown then find the one that is wanted, as in
  // the rail.
  await keyboard.reach(reviewOf(trader).locator('.review-nav li button'), way)
  await trader.page.keyboard.press('Home')
  await keyboard.choose(stepOf(trader, name), 'ArrowDown')
}
