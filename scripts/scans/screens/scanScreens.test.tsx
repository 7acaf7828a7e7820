/*
 * These browser tests render ScanScreens and drive it through the same stores as the app, without
 * running a scan. Each test first puts strategies into the catalogue, then sets the flag that
 * opens one of the dialogs, together with a finished result or a watchlist where it needs one. The
 * two ranking panels are read as text and re-sorted by their column heads, while the two settings
 * dialogs are clicked through and checked against the store or the page. The language and the
 * workspace have to be ready before each test, since elements are found by their English labels.
 */
import { beforeEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { figuresIn } from '#agent/answers/blocks/blocks.testing.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'
import { StrategyCatalog, useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { DEFAULT_SCAN_CHOICES, scanWindowOf } from '#scripts/scans/scanChoices.ts'
import { fingerprintStrategyCode, type ScanFigures } from '#scripts/scans/scanResults.ts'
import { useCrossScan } from '#scripts/scans/useCrossScan.ts'
import { useRankScan } from '#scripts/scans/useRankScan.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { ScanScreens } from './ScanScreens.tsx'

const SHARE: StockInfo = { code: '600519', name: 'Sample', market: 'SH', type: 'stock' }
const SPAN = { actualStartDate: '2024-01-02', actualEndDate: '2024-06-28', actualStartMS: 0, actualEndMS: 1 }
/** Each order of a ranking lists them differently. */
const FIGURES = {
  Rich: { totalReturnPct: 30, maxDrawdownPct: 10, winRate: 40, sharpeRatio: 1, trades: 7 },
  Sure: { totalReturnPct: 10, maxDrawdownPct: 2, winRate: 70, sharpeRatio: 0.5, trades: 8 },
  Calm: { totalReturnPct: -20, maxDrawdownPct: 20, winRate: 50, sharpeRatio: 2, trades: 9 },
}
/**
 * The part that both kinds of result share. Idle has an omission and no figures, so it must turn
 * up below the table and not as a row. As const makes the omissions read-only, which is why the
 * results below copy them into a new array.
 */
const SCAN = {
  ...scanWindowOf(DEFAULT_SCAN_CHOICES),
  ...SPAN,
  version: 1,
  savedAt: 0,
  explicitFields: [],
  omissions: [{ reason: 'noSignal', strategyTitle: 'Idle', refusal: 'qty_below_lot' }],
  stoppedEarly: { done: 4, total: 5 },
} as const

// The symbol and timeframe are set after openWorkspace has finished, so that opening the workspace
// can't replace them.
beforeEach(async () => {
  await Promise.all([speak('en'), openWorkspace()])
  useAppStore.setState({ currentSymbol: SHARE, timeframe: '1d' })
})

/** Each strategy of the catalogue, with the row of its run. */
function offerStrategies() {
  // The title serves as the code too, which gives each strategy a fingerprint of its own.
  const items = Object.keys(FIGURES).map(
    (title) => ({ id: `custom:${title}`, title, code: title, kind: 'strategy' }) as StrategyCatalogItem,
  )
  useStrategyCatalog.setState({ items })
  return items.map((strategy) => {
    // The fingerprint is computed from the very item put into the catalogue, so the row counts as
    // current when the panel compares the two. Sure alone has notices, and the first test expects
    // a single mark for that reason.
    const row: ScanFigures = {
      ...FIGURES[strategy.title as keyof typeof FIGURES],
      totalReturn: 0,
      profitFactor: 1.6,
      backtestConfig: {},
      adjustment: 'qfq',
      strategyCodeFingerprint: fingerprintStrategyCode(strategy),
      hasUnsafeLookahead: false,
      notices: strategy.title === 'Sure' ? ['repairedBars', 'otherSymbols'] : [],
    }
    return { strategy, row }
  })
}

/**
 * Opens the rank panel on a finished result. The rows carry no dates, since in a rank these stand
 * on the result, where SCAN has put them.
 */
function showRank(): void {
  const results = offerStrategies().map(({ strategy: { id, title }, row }) => ({
    ...row,
    id,
    title,
    positionSizePct: 0,
  }))
  const result = { ...SCAN, stock: SHARE, results, windowCandleCount: 120, failedCount: 0, hasRun: true } as const
  useRankScan.setState({
    showRankPanel: true,
    result: { ...result, omissions: [...SCAN.omissions], direction: 'long_only', sortKey: 'totalReturnPct' },
  })
}

/**
 * Opens the panel of the cross scan on a finished result. Here each row has its own dates and a
 * stockCode, which must equal a key of stocks below or the panel finds no instrument for it.
 */
function showCrossScan(): void {
  const results = offerStrategies().map(({ strategy: { id, title }, row }) => ({
    ...row,
    ...SPAN,
    strategyId: id,
    strategyTitle: title,
    stockCode: '600519.SH',
    stockName: SHARE.name,
    market: SHARE.market,
    timeFrame: '1d',
  }))
  // The batch counts 4 strategies: the three with rows, and Idle. As foundCount equals
  // resultCount, the facts read 3 ranked and not the best of a larger total.
  useCrossScan.setState({
    showCrossScanPanel: true,
    crossScanSortBy: 'totalReturnPct',
    result: {
      ...SCAN,
      omissions: [...SCAN.omissions],
      stocks: { '600519.SH': SHARE },
      activeCodes: ['600519.SH'],
      sortBy: 'totalReturnPct',
      batch: { tradeDate: '20240628', stockCount: 1, strategyCount: 4, resultCount: 3 },
      results,
      foundCount: 3,
    },
  })
}

// Both panels run through the same checks, since they share ScanResultDialog. They differ in the
// facts and in the instrument name, which stands before the strategy in the cross scan.
test.each([
  { name: 'rank of strategies', show: showRank, names: '', facts: 'Daily · Long only · 120 bars · 3 ranked' },
  {
    name: 'scan of several stocks',
    show: showCrossScan,
    names: 'Lanchuan Spirits ',
    facts: 'Daily · 1 instrument · 4 strategies · 3 ranked',
  },
])('the $name shows every figure in its column, and its heads sort the rows', async ({ show, names, facts }) => {
  show()
  await render(<ScanScreens />)
  const table = page.getByRole('grid')
  await expect.element(table).toBeVisible()
  await expect.element(page.getByText(facts)).toBeVisible()
  // The first entry is the row of column heads, so it is cut off. The table is read anew at each
  // call, which lets the poll and the loop below see the current order.
  const rows = () => figuresIn(table.element()).slice(1)
  await expect
    .poll(rows)
    .toEqual([
      `1 ${names}Rich +30.00% 10.00% 40.0% 1.00 7 50.5 2024-01-02 – 2024-06-28`,
      `2 ${names}Sure +10.00% 2.00% 70.0% 0.50 8 59.8 2024-01-02 – 2024-06-28`,
      `3 ${names}Calm −20.00% 20.00% 50.0% 2.00 9 24.5 2024-01-02 – 2024-06-28`,
    ])
  const orders: Record<string, string[]> = {}
  // Return comes last on purpose of the check: the table starts in that order, and after Score it
  // stands at Sure, Rich, Calm, so the last click has to move rows again.
  for (const head of ['Win rate', 'Sharpe', 'Score', 'Return']) {
    await table.getByRole('button', { name: head }).click()
    await expect.element(table.getByRole('columnheader', { name: head })).toHaveAttribute('aria-sort', 'descending')
    // Takes the capitalised word right before a signed figure. From a row with Calm and −20.00% it
    // gives Calm; words of an instrument name are passed over, as no sign follows them. The minus
    // is the typographic one that the table prints, not a hyphen.
    orders[head] = rows().map((row) => /[A-Z]\w+(?= [+−])/.exec(row)![0])
  }
  expect(orders).toEqual({
    'Win rate': ['Sure', 'Calm', 'Rich'],
    Sharpe: ['Calm', 'Rich', 'Sure'],
    Score: ['Sure', 'Rich', 'Calm'],
    Return: ['Rich', 'Sure', 'Calm'],
  })
  // One label for the three rows: both notices of Sure are joined in it, and rows without notices
  // have no mark.
  const marks = [...document.querySelectorAll('.scan-result__notice')].map(({ ariaLabel }) => ariaLabel)
  expect(marks).toEqual(['Some bars were repaired · Data of other instruments is incomplete'])
  expect(figuresIn(document.querySelector('.scan-result__omissions')!)).toEqual(['No trades Idle (Less than one lot)'])
})

// Clicks through the settings of the rank, then looks at both sides: the buttons must show as
// pressed, and the store must hold the values.
test('each choice of the rank is kept, and shows as chosen', async () => {
  offerStrategies()
  useRankScan.setState({ showRankConfig: true })
  await render(<ScanScreens />)
  // The patterns match the start of a label, because the button goes on after these words.
  const chosen = [/^Weekly/, 'Short only', 'Sharpe']
  for (const name of chosen) await page.getByRole('button', { name }).click()
  await page.getByRole('button', { name: /^Pick by hand/ }).click()
  await page.getByRole('checkbox', { name: 'Sure' }).click()
  // The check comes after the last click, so it also fails if a later choice undoes an earlier
  // one.
  for (const name of [...chosen, /^Pick by hand/]) {
    await expect.element(page.getByRole('button', { name })).toHaveAttribute('aria-pressed', 'true')
  }
  const { choices, rankDirection, rankSortKey } = useRankScan.getState()
  // The store keeps ids, so they are turned back into titles through the catalogue.
  const titles = [...choices.selectedStrategies].map((id) => StrategyCatalog.getById(id)?.title)
  expect({ ...scanWindowOf(choices), titles, rankDirection, rankSortKey }).toMatchObject({
    timeFrame: '1w',
    titles: ['Sure'],
    rankDirection: 'short_only',
    rankSortKey: 'sharpeRatio',
  })
})

// Covers the way from three ticked stocks to two, back to three by Select all, and to none by
// Clear.
test('of the watchlist, the stocks that were left out are taken in again together', async () => {
  offerStrategies()
  useAppStore.setState({ watchlist: [SHARE, { ...SHARE, code: '600520' }, { ...SHARE, code: '600521' }] })
  useCrossScan.setState({ showCrossScanConfig: true })
  await render(<ScanScreens />)
  // Looks up the boxes at each call, so that the poll doesn't hold on to elements from an earlier
  // render.
  const checked = () =>
    page
      .getByRole('checkbox')
      .elements()
      .map((box) => (box as HTMLInputElement).checked)
  await expect.poll(checked).toEqual([true, true, true])
  // Counting starts at 0, so this unticks the second stock, and the start button must then count
  // 2.
  await page.getByRole('checkbox').nth(1).click()
  await expect.element(page.getByRole('button', { name: 'Scan 2 instruments' })).toBeVisible()
  await page.getByRole('button', { name: 'Select all' }).click()
  await expect.poll(checked).toEqual([true, true, true])
  await page.getByRole('button', { name: 'Clear' }).click()
  await expect.poll(checked).toEqual([false, false, false])
})

test('of a long watchlist, as many stocks are ticked as one scan takes', async () => {
  offerStrategies()
  // Twelve distinct codes, 600500 to 600511, two more than MAX_CROSS_SCAN_STOCKS allows.
  const watchlist = Array.from({ length: 12 }, (_, index) => ({ ...SHARE, code: String(600500 + index) }))
  useAppStore.setState({ watchlist })
  useCrossScan.setState({ showCrossScanConfig: true })
  await render(<ScanScreens />)
  await expect.element(page.getByRole('button', { name: 'Scan 10 instruments' })).toBeVisible()
  // The button's count and the ticked boxes are checked apart, since a label of 10 alone wouldn't
  // show that the boxes agree with it.
  await expect.poll(() => page.getByRole('checkbox', { checked: true }).elements().length).toBe(10)
})
