/*
 * Checks that the pane, the table of all figures and the review's plan show the same sums for one
 * ledger of awkward holdings. The expected sums are worked out here from the market's quotes, and
 * only formatted with the product's own functions. The ledger is written through the service for a
 * new account before the page opens, on a stage whose clock stands at EVENING. LEDGER, sumOnPaper
 * and the later expectations share quantities and symbols, so a change in one has to be made in
 * the others.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { formatHoldingNumber, formatSignedAmount } from '#features/holdings/holdingNumbers.ts'
import { market } from '#local-services/data/dataService.testing.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { formatSignedPercent } from '#state/review/model/model.ts'

/** The day is final by now, so that live and final prices are the same. */
const EVENING = Date.parse('2026-12-16T19:20:00+08:00')
const SALE_PRICE = 11.2

/**
 * The market is taken from the last two letters, such as SH of 600519.SH. A symbol without such an
 * ending has to name its market in the third argument, as AAPL does, or it would get "PL".
 */
const holding = (symbol: string, trades: string[], more: Partial<Holding> = {}) =>
  holdingOf(
    trades.map((text) => entry(text)),
    { symbol, name: symbol, market: symbol.slice(-2), ...more },
  )
/**
 * The order counts: sumOnPaper takes the first five by position. The last two are in other
 * currencies and stay out of the sum in CNY.
 */
const LEDGER = [
  holding('600519.SH', ['buy 100 @1400 2026-12-01']),
  holding('600526.SH', ['buy 200 @8 2026-12-01'], { status: 'hidden' }),
  holding('000001.SZ', ['buy 1300 @11 2026-12-01', `sell 1300 @${SALE_PRICE} 2026-12-16`]),
  holding('600666.SH', ['buy 100 @10 2025-05-06']),
  holding('000253.SZ', ['opening 100 @5 2026-12-15']),
  holding('AAPL', ['buy 10 @180 2026-12-01'], { market: 'US', currency: 'USD' }),
  // Nobody knows whether this one was held before the day.
  holding('00700.HK', ['opening 100 @300 2026-12-16'], { currency: 'HKD' }),
]

function quoteOf(symbol: string): { last: number; previousClose: number } {
  // The symbol has to be in the catalogue at that time, and its quote needs both prices. A missing
  // price isn't caught here and would spoil the sums.
  const quote = market.quote(market.catalogueAt(EVENING).findBySymbol(symbol)!, EVENING)
  return { last: quote.last!, previousClose: quote.previousClose! }
}

/** As somebody would add it up from the quotes. */
function sumOnPaper() {
  const [shown, hidden, sold, suspended, added] = LEDGER.map(({ symbol }) => quoteOf(symbol)) as ReturnType<
    typeof quoteOf
  >[]
  const changeOf = (quote: ReturnType<typeof quoteOf>) => quote.last - quote.previousClose
  // What was sold today counts up to the price of its sale, not to the last price. With a previous
  // close of 11, it would add 1300 × 0.2 = 260.
  const ofSale = 1300 * (SALE_PRICE - sold!.previousClose)
  const today = 100 * changeOf(shown!) + 200 * changeOf(hidden!) + 100 * changeOf(added!) + ofSale
  // The suspended holding is worth its previous close and adds nothing to the day's change. The
  // sold one has no value any more.
  const value = 100 * shown!.last + 200 * hidden!.last + 100 * suspended!.previousClose + 100 * added!.last
  // The percentage is measured against the worth before the day: value plus proceeds, less the
  // day's change. With a value of 100,000 and a change of 1,000, the base is 100,000 + 14,560 −
  // 1,000 = 113,560, which gives about 0.88%. Without the proceeds, the sold shares would count in
  // the change but not in the base.
  return {
    today: formatSignedAmount(today),
    value: formatHoldingNumber(value),
    percent: formatSignedPercent((today / (value + 1300 * SALE_PRICE - today)) * 100),
  }
}

/** The first line of each cell, by the head of its column. */
async function figuresOf(page: Page, symbol: string): Promise<Record<string, string>> {
  // Held and sold holdings have tables with different columns, so the heads must come from the
  // table that has the symbol.
  const table = page.locator('.holdings-table', { hasText: symbol })
  const heads = await table.locator('th').allInnerTexts()
  const cells = await table.locator('tbody tr', { hasText: symbol }).locator('td').allInnerTexts()
  // Heads and cells are paired by position, and a head without a cell gets an empty text.
  return Object.fromEntries(heads.map((head, column) => [head, cells[column]?.split('\n')[0] ?? '']))
}

/** Sorts what is held, and looks at one sector and at the hidden holdings alone. */
async function arrangeTable(page: Page): Promise<void> {
  const table = page.locator('.holdings-table').first()
  const expectSymbols = (symbols: string[]) =>
    expect.poll(() => table.locator('tbody td:first-child small').allInnerTexts()).toEqual(symbols)
  // Compares by previous close, at which the suspended one is valued. This fits the table as long
  // as the day's changes don't alter the order of the three.
  const cheapestFirst = ['600519.SH', '600666.SH', '000253.SZ'].sort(
    (a, b) => quoteOf(a).previousClose - quoteOf(b).previousClose,
  )
  // There are 100 shares of each.
  for (const symbols of [cheapestFirst.toReversed(), cheapestFirst]) {
    // The first press puts the largest value on top, the second the smallest.
    await table.getByRole('button', { name: 'Market value' }).click()
    await expectSymbols(symbols)
  }
  const largestSector = page.locator('.sector-bar button').first()
  await largestSector.click()
  // With equal quantities, the dearest share makes the largest sector, and it is alone there.
  // Pressing the sector again lifts the choice.
  await expectSymbols(cheapestFirst.slice(-1))
  await largestSector.click()
  await page.getByRole('button', { name: 'Hidden' }).click()
  await expectSymbols(['600526.SH'])
  // Back to what is held, for the checks that follow.
  await page.getByRole('button', { name: 'Hidden' }).click()
}

test('every screen adds up the hidden, the sold, the suspended and the foreign holding alike', async () => {
  const stage = await OwnStage.open({ timeMs: EVENING })
  const account = await stage.registerAccount()
  for (const [ts, own] of LEDGER.entries()) {
    // The holding's own id also names the write and the series, and its place in the ledger is the
    // timestamp, so later ones have higher timestamps.
    const body = { holding: own, changed: [], writeId: own.id, series: own.id, ts }
    await operationsClient(stage.address).call(`${OPERATIONS_ROUTES.review}/holdings/${own.id}`, {
      token: account.token,
      method: 'PUT',
      body,
    })
  }
  // The page has to come from this stage, as it has the account, the ledger and the clock.
  const page = await openWorkbench('/', { account }, (path, options) => stage.openProduct(path, options))
  const { today, value, percent } = sumOnPaper()

  await page.getByRole('tab', { name: 'Holdings' }).click()
  const pane = page.locator('.holdings-total', { hasText: 'CNY' })
  await pane.getByText(today, { exact: true }).waitFor()
  await pane.getByText(value, { exact: true }).waitFor()
  const entered = page.locator('.holdings-total', { hasText: 'HKD' })
  // The holding in HKD was entered on the day itself, so its total says that one is left out.
  await entered.getByText('leaves out 1').waitFor()

  await page.getByRole('button', { name: 'Show all figures' }).click()
  const wide = page.locator('.holdings-summary')
  await wide.getByText(today, { exact: true }).waitFor()
  await wide.getByText(value, { exact: true }).waitFor()
  const { last, previousClose } = quoteOf('600519.SH')
  await expect
    .poll(() => figuresOf(page, '600519.SH'))
    .toMatchObject({
      Quantity: '100',
      Cost: '1,400.000',
      'Market value': formatHoldingNumber(100 * last),
      'Unrealized P&L': formatSignedAmount(100 * (last - 1400)),
      Day: formatSignedAmount(100 * (last - previousClose)),
    })
  await arrangeTable(page)
  // Measured from the sale price, not from the cost. The realized gain below is 1300 × (11.2 − 11)
  // = 260.
  const sinceSale = formatSignedPercent((quoteOf('000001.SZ').last / SALE_PRICE - 1) * 100)
  await expect
    .poll(() => figuresOf(page, '000001.SZ'))
    .toMatchObject({
      Held: '12-01 to 12-16',
      'Largest size': '1,300',
      'Cost / last sale': '11.000',
      'Realized P&L': '+260.00',
      'Since then': sinceSale,
    })
  await page.keyboard.press('Escape')

  await page.locator('[data-row="review"]').click()
  const review = page.locator('#review-floating-window')
  await review.getByRole('radio', { name: 'Steps' }).click()
  await review.locator('.review-nav__stop', { hasText: 'Battle plan' }).click()
  const plan = review.locator('.review-side')
  await plan.getByText(today, { exact: true }).waitFor()
  // The value may be part of a longer text here, so it isn't matched exactly like the two others.
  await plan.getByText(value).waitFor()
  await plan.getByText(percent, { exact: true }).waitFor()
  // It trades at night, so its last final price is that of the day before.
  const foreign = plan.locator('.plan-side__held', { hasText: 'Qiaomo Software' })
  await foreign.getByText('+0.00%').waitFor()
})
