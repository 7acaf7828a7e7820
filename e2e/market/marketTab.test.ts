/*
 * Checks the market tab against the watchlist, and its scroll position when the instrument
 * changes. The first test walks through one instrument of each kind: it clicks the row, compares
 * the percentage in both panes, then opens the scenes and waits until no panel lacks data. The
 * panes take turns on the screen, so the helpers and the loop have to leave the right one open for
 * the next step.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { rowOf } from '#e2e/watchlist/locate.ts'
import { NINE_INSTRUMENTS, showGrid } from '#e2e/workbench/grid.ts'
import { cellOf, openWorkbench } from '#e2e/workbench/openWorkbench.ts'

const [SHARE = '', SHANGHAI_INDEX = ''] = NINE_INSTRUMENTS

/** One of each kind, as the watchlist stores it, with the scenes that the market tab has for it. */
const KINDS = [
  { code: 'AAPL', market: 'US', type: 'stock', scenes: ['Overview', 'Financials', 'Market', 'Rules', 'Flow'] },
  { code: '00700', market: 'HK', type: 'stock', scenes: ['Overview', 'Financials', 'Market', 'Rules', 'Flow'] },
  { code: '000001.SZ', market: 'SZ', type: 'stock', scenes: ['Overview', 'Results', 'Holders', 'Trading', 'Flow'] },
  { code: 'RB9999.SHF', market: 'FUTURES', type: 'futures', scenes: ['Overview', 'Positions', 'Flow'] },
  { code: 'BTC/USDT', market: 'FX', type: 'crypto', scenes: ['Overview', 'Rules', 'Flow'] },
  { code: 'EUR/USD', market: 'FX', type: 'forex', scenes: ['Overview', 'Rules', 'Flow'] },
  { code: '510300', market: 'SH', type: 'etf', scenes: ['Overview', 'Flow'] },
]

test('the market tab has everything about the instrument of a second chart, and the change of the watchlist', async () => {
  const page = await openWorkbench()
  await showGrid(page, { rows: 1, cols: 2 }, [SHARE, SHANGHAI_INDEX])
  await page.evaluate((kinds) => {
    for (const { code, market, type } of kinds)
      workspaceState().addToWatchlist({ code, market, type, name: code } as never)
  }, KINDS)
  await cellOf(page, 1).click()
  const scenes = page.getByRole('tablist', { name: 'Kinds of data' }).getByRole('tab')
  for (const { code, scenes: expected } of KINDS) {
    await rowOf(page, code).click()
    // The two percentages are read one after the other while prices move, so a single reading may
    // differ. Each try switches the panes again and ends on the market tab, which the scenes below
    // need.
    await expect.poll(() => changesOf(page, code)).toMatchObject({ areEqual: true })
    await expect.poll(() => scenes.allTextContents()).toEqual(expected)
    // Leaves out the last scene, which is 'Flow' for every kind. Of 510300 only 'Overview' is
    // opened.
    for (const scene of expected.slice(0, -1)) {
      await scenes.filter({ hasText: scene }).click()
      await expect.poll(() => panelsWithoutData(page), { message: `${code} ${scene}` }).toEqual([])
    }
    // The next round begins with a click on a watchlist row, so that pane must be back.
    await page.locator('[data-row="watchlist"]').click()
  }
})

test("the list doesn't jump to its top when the tab moves to another share", async () => {
  const page = await openWorkbench()
  await page.locator('[data-row="market"]').click()
  await page.getByRole('tab', { name: 'Results' }).click()
  // The panels are filled before the scroll, because a list that is still loading may be too short
  // for it.
  await expect.poll(() => panelsWithoutData(page)).toEqual([])
  const list = page.locator('.market-tab__panels')
  await list.evaluate(async (element) => {
    // The listener is added before the scroll, and its event awaited, so the list has really moved
    // before the share changes.
    const scrolled = new Promise((resolve) => element.addEventListener('scroll', resolve, { once: true }))
    element.scrollTo({ top: 200 })
    await scrolled
  })
  await page.evaluate(() =>
    workspaceState().setChartSymbolAt(0, { code: '000001', market: 'SZ', type: 'stock', name: '' }),
  )
  // Until the heading names the new share, the filled panels of the old one could satisfy the next
  // wait.
  await page.locator('.market-hero').getByText('000001.SZ').waitFor()
  await expect.poll(() => panelsWithoutData(page)).toEqual([])
  // The browser keeps what is in view in its place, so rows that have come above it move the list a little.
  expect(await list.evaluate((element) => element.scrollTop)).toBeGreaterThan(100)
})

/** Both move while a market is open. It leaves the market tab open. */
async function changesOf(page: Page, code: string) {
  if (await page.locator('.market-tab').isVisible()) await page.locator('[data-row="watchlist"]').click()
  const watched = percentIn(await rowOf(page, code).textContent())
  await page.locator('[data-row="market"]').click()
  const shown = percentIn(await page.locator('.market-hero').textContent())
  // Without the check for undefined, two missing percentages would count as equal.
  return { watched, shown, areEqual: watched !== undefined && watched === shown }
}

/** A change of zero has no sign, and follows the digits of the price without a gap. */
function percentIn(text: string | null): string | undefined {
  // The minus is the typographic one, not a hyphen. Only a lone 0 may go unsigned: from
  // '12.300.00%', a price of 12.30 and no change, this takes '0.00%', where any run of digits
  // would take '300.00%'.
  return /(?:[+−]\d+|0)\.\d+%/.exec(text ?? '')?.[0]
}

/**
 * Gives the headings of the sections that show a skeleton, an empty note, a login prompt or an
 * error, so a failed wait names the panels concerned.
 */
function panelsWithoutData(page: Page): Promise<string[]> {
  const sections = page.locator('.market-section')
  return sections
    .filter({ has: page.locator('.ks-skeleton-group, .market-section__empty, .login-to-view, .error-state') })
    .locator('h3 button')
    .allTextContents()
}
