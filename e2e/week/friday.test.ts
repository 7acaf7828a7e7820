// The evening after the week's last close, and the Monday for which it was planned.
import { test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { arrive, closeWithEscape, DAY_TIMEOUT_MS } from './anyDay.ts'
import type { Trader } from './Trader.ts'

/** The day's figures are final by then. The markets follow from the time alone, and so do all prices below. */
const EVENING_MS = Date.parse('2026-03-06T20:10+08:00')
const MONDAY_MS = Date.parse('2026-03-09T10:30+08:00')
const HELD = { code: '600519', quantity: '1000', cost: '1980', since: '2026-03-02' }
const SALE = { price: '2010', quantity: '300', date: '2026-03-05' }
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
    const account = await stage.registerAccount()
    const atDesk = await arrive(stage, { day: 'friday', language: 'en', device: 'desktop', account })
    await recordTrades(atDesk)
    await runCanvas(atDesk)
    await reviewDay(atDesk)
    await writePlan(atDesk)
    await setAlerts(atDesk)

    const onPhone = await arrive(stage, { day: 'friday', language: 'en', device: 'phone', account })
    // The list of all, since a phone need not show the desk's chart.
    await pressRow(onPhone.page, 'alerts')
    await onPhone.find('tab', 'All').click()
    const planned = onPhone.page.locator('.alert-row', { hasText: PLANNED.name })
    await planned.getByText('2 on').waitFor()
    await stage.setTime(MONDAY_MS)
    await planned.getByText('2 triggered').waitFor()
    await onPhone.look('monday')
    await atDesk.page.locator('.alert-row').getByText('Triggered').nth(1).waitFor()
    await atDesk.look('monday')
    await findPlan(atDesk)
  },
  DAY_TIMEOUT_MS,
)

async function recordTrades(trader: Trader): Promise<void> {
  const { page } = trader
  const holding = page.locator('.holding-row', { hasText: 'Lanchuan Spirits' })
  await trader.find('tab', 'Holdings').click()
  await trader.press('Add holding')
  await page.getByLabel('Search stocks and funds').fill(HELD.code)
  await page.locator('.add-holding__row').first().waitFor()
  await page.keyboard.press('Enter')
  await trader.find('textbox', 'Quantity held').fill(HELD.quantity)
  await trader.find('textbox', 'Cost per unit ({currency})').fill(HELD.cost)
  await trader.find('textbox', 'As of').fill(HELD.since)
  await trader.press('Add holding', page.getByRole('dialog'))
  await holding.getByText('1,000').waitFor()

  await trader.choose(holding.locator('[aria-haspopup="menu"]'), 'Record sale')
  const ledger = page.getByRole('dialog')
  await trader.find('textbox', 'Date', ledger).fill(SALE.date)
  await trader.find('textbox', 'Price ({currency})', ledger).fill(SALE.price)
  await trader.find('textbox', 'Quantity', ledger).fill(SALE.quantity)
  await trader.press('Record', ledger.locator('form'))
  await trader.find('button', 'Edit {label} of {date}', ledger).waitFor()
  await trader.look('ledger')
  await closeWithEscape(ledger)
  await holding.getByText('700', { exact: true }).waitFor()
  await page.locator('.holdings-total').getByText(`+${PROFIT_OF_DAY}`).waitFor()
}

async function runCanvas(trader: Trader): Promise<void> {
  await trader.row('review').click()
  const review = reviewOf(trader)
  await trader.press('Run', review.locator('.canvas-card', { hasText: 'My holdings' }))
  await review.locator('.canvas-answer').getByText(`CNY ${PROFIT_OF_DAY}`, { exact: true }).waitFor()
  await trader.look('canvas')
}

async function reviewDay(trader: Trader): Promise<void> {
  const review = reviewOf(trader)
  await trader.find('radio', 'Steps', review).click()
  await stepOf(trader, 'Holdings').click()
  await review.locator('.holdings-summary').getByText(`+${PROFIT_OF_DAY}`).waitFor()
  await trader.look('holdings')
  await stepOf(trader, 'Market').click()
  await review.getByRole('checkbox').first().check()
  await stepOf(trader, 'Dragon-Tiger').click()
  const stock = review.locator('.watchable', { hasText: PLANNED.name })
  await stock.locator('.watchable__button').click()
  await review.locator('.watch-dock').getByText(PLANNED.name).waitFor()
  await trader.look('dragon')
}

async function writePlan(trader: Trader): Promise<void> {
  const plan = planOf(trader)
  await stepOf(trader, 'Battle plan').click()
  await trader.press('Core', plan)
  await plan.getByPlaceholder('Price').fill(PLANNED.levels.join(' / '))
  await plan.getByPlaceholder('Condition').fill('Volume above Friday')
  await trader.look('plan')
  await trader.press('Complete review', reviewOf(trader))
  await plan.getByText(`Core · Price ${PLANNED.levels.join(' / ')} · Volume above Friday`).waitFor()
}

async function setAlerts(trader: Trader): Promise<void> {
  const { page } = trader
  await trader.press('Show {name} on the chart', planOf(trader))
  await waitForSeries(page, { code: PLANNED.code })
  await trader.press('Close the review', reviewOf(trader))
  await trader.row('alerts').click()
  const panel = page.locator('.alerts-panel')
  for (const [index, level] of PLANNED.levels.entries()) {
    await trader.press('Add price alert', panel)
    await page.getByRole('dialog').locator('input:focus').fill(level)
    await page.locator('[data-guide-target="alert-create-btn"]').click()
    await panel.locator('.alert-row').getByText('Running').nth(index).waitFor()
  }
  await trader.look('alerts')
}

async function findPlan(trader: Trader): Promise<void> {
  await trader.row('review').click()
  await reviewOf(trader).getByLabel('Date of the review').fill('2026-03-06')
  await stepOf(trader, 'Battle plan').click()
  await planOf(trader).getByText('Core · Price').waitFor()
  await trader.look('monday-plan')
}
