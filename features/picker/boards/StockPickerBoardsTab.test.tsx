/*
 * Runs the boards tab in a real browser page against mocked market data and checks what a user
 * sees. The setup before each test installs the mocks, sets the language to English and opens a
 * workspace with one of the two members on the chart. The tests then open the sector Banks and
 * look at the member rows, the watchlist star and the phone layout. Rows are compared as joined
 * text, so a change of columns or number formats shows up here.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import type { AggregatedQuote } from '#market-data/quotes/reads/AggregatedQuote.ts'
import type { BoardFlowRow, BoardMoneyFlow } from '#market-data/reference/boardMoneyFlow.ts'
import type { LimitListRow } from '#market-data/reference/fetchLimitList.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { StockPickerBoardsTab } from './StockPickerBoardsTab.tsx'

/**
 * Amounts are in yi, that is hundreds of millions: 2.5 appears as +250.00M and -4 as −400.00M. The
 * two rows differ in sign, name and member count, so the sort orders can be told apart.
 */
const FLOWS: BoardFlowRow[] = [
  { code: '1.TI', name: 'Banks', netAmount: 2.5, memberCount: 2 },
  { code: '2.TI', name: 'Mines', netAmount: -4, memberCount: 9 },
]
/**
 * Limit facts for one member only; the other shows dashes. The amount 1.2e8 reads 120.00M, and the
 * time 93100, which has no leading zero, reads 09:31.
 */
const sealed = {
  tsCode: '600519.SH',
  tradeDate: '20260302',
  limit: 'U',
  limitTimes: 3,
  fdAmount: 1.2e8,
  firstTime: '93100',
}
/**
 * Joins the texts of a row's direct children with bars. Children without text are left out, so an
 * icon-only button adds no empty column.
 */
const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map((row) =>
    [...row.children].flatMap(({ textContent }) => textContent || []).join(' | '),
  )

beforeEach(async () => {
  // Counts back from today in Beijing, as the rows do, so the badge test holds on any date. The
  // dashes are removed to give the compact form of the other dates here.
  const joinedDaysAgo = (days: number) =>
    dateKeyOfDay(zonedDay(Date.now(), BEIJING_TIME_ZONE) - days).replaceAll('-', '')
  const member = (tsCode: string, name: string, inDate: string) => ({ tsCode, name, inDate, outDate: '' })
  const quote = (price: number, changePercent: number) =>
    ({ price, changePercent, time: Date.now() }) as AggregatedQuote
  // Keyed by qualified code, as the rows look them up. One rise and one fall cover both signs.
  const quotes = { '600519.SH': quote(1500, 1.25), '000001.SZ': quote(12.5, -2) }
  vi.spyOn(marketDataApi, 'fetchBoardMoneyFlow').mockResolvedValue({
    boards: FLOWS,
    tradeDate: '20260302',
  } as BoardMoneyFlow)
  vi.spyOn(marketDataApi, 'fetchLimitList').mockResolvedValue({ items: [sealed as LimitListRow], tradeDate: '' })
  vi.spyOn(marketDataApi, 'fetchIndustryStocks').mockResolvedValue({
    items: [member('600519.SH', 'Alpha', '20200101'), member('000001.SZ', 'Beta', joinedDaysAgo(3))],
  })
  vi.spyOn(marketDataApi, 'fetchQuotes').mockResolvedValue({ quotes } as never)
  await Promise.all([speak('en'), openWorkspace()])
  // Puts the second member on the chart, which is what the `aria-current` check relies on.
  workspace().setCurrentSymbol({ code: '000001', name: 'Beta', market: 'SZ', type: 'stock' })
})

test('the members of a sector show their prices and limit facts under the heads, and which of them is new or on the chart', async () => {
  await render(<StockPickerBoardsTab />)
  await page.getByRole('button', { name: /^Banks/ }).click()
  // Polled because members, prices and limit facts arrive separately. The expected names differ
  // from the Alpha and Beta of the mock, since rows take their names from the instrument names.
  await expect
    .poll(() => textsOf('li.board-member'))
    .toEqual([
      'Lanchuan Spirits600519.SH | 1500.00 | +1.25% | 3 | 120.00M | 09:31',
      'Jingzhou Bank000001.SZNew | 12.50 | −2.00% | -- | -- | --',
    ])
  expect(textsOf('.board-member--header')).toEqual(['Name | Last | Change % | Streak | Sealed | First hit'])
  expect(textsOf('.board-item')).toEqual(['Banks | +250.00M | 2 stocks', 'Mines | −400.00M | 9 stocks'])
  const badges = [...document.querySelectorAll('.board-item .ks-badge')]
  expect(badges.map(({ outerHTML }) => outerHTML.match(/badge--(up|down)|arrow-(up|down)/g))).toEqual([
    ['badge--up', 'arrow-up'],
    ['badge--down', 'arrow-down'],
  ])
  // Price and change each carry a sign, so two members give four values.
  const signs = [...document.querySelectorAll<HTMLElement>('li.board-member [data-sign]')]
  expect(signs.map(({ dataset }) => dataset['sign'])).toEqual(['1', '1', '-1', '-1'])
  const joinedOn = dateKeyOfDay(zonedDay(Date.now(), BEIJING_TIME_ZONE) - 3)
  await expect.element(page.getByText('New', { exact: true })).toBeVisible()
  await expect.element(page.getByTitle(`Joined on ${joinedOn}, within the last 30 days`)).toBeVisible()
  expect(
    page
      .getByRole('listitem')
      .elements()
      .map(({ ariaCurrent }) => ariaCurrent),
  ).toEqual(['false', 'true'])
  await expect.element(page.getByText('Money flow and limit-ups as of the close of 2026-03-02')).toBeVisible()
  // Banks leads at first, and each order puts the other sector on top than the one before it:
  // Mines, Banks, Mines. A choice without effect would therefore fail.
  for (const [order, first] of Object.entries({
    'Largest outflow': 'Mines',
    'By name': 'Banks',
    'Most members': 'Mines',
  })) {
    await page.getByRole('combobox', { name: 'Sort sectors by' }).selectOptions(order)
    await expect.poll(() => textsOf('.board-item')[0]).toMatch(first)
  }
})

test('a sector whose limit facts cannot be had says so, and its members are watched from their rows, in a group if there are any', async () => {
  // Replaces the answer from the setup for this test only, since the setup installs its own again
  // before the next one.
  vi.mocked(marketDataApi.fetchLimitList).mockRejectedValue(new Error('Down'))
  await render(<StockPickerBoardsTab />)
  await page.getByRole('button', { name: /^Banks/ }).click()
  await expect.element(page.getByText('Failed to load the limit-up data')).toBeVisible()
  // The last row is the stock 000001.SZ, which is already watched at the start, so the first click
  // removes it.
  const star = page.getByRole('listitem').last().getByRole('button')
  await expect.element(star).toHaveAccessibleName('Remove from watchlist')
  await star.click()
  await expect.element(star).toHaveAccessibleName('Add to watchlist')
  const isWatched = () => workspace().watchlist.map(watchlistEntryKey).includes('000001.SZ')
  expect(isWatched()).toBe(false)
  // Without groups a click toggles the stock directly. Once a group exists, the same star opens a
  // menu, and the stock is added by ticking the group.
  workspace().addWatchlistGroup('Swing')
  await star.click()
  await page.getByRole('menuitemcheckbox', { name: 'Swing' }).click()
  await expect.poll(isWatched).toBe(true)
})

test('on a phone the limit facts stand under a member with their names, and the back button leads to the sectors', async () => {
  await render(<StockPickerBoardsTab layout="mobile" />)
  await page.getByRole('button', { name: /^Banks/ }).click()
  await expect
    .poll(() => [...document.querySelectorAll('.board-member__facts')].map(({ textContent }) => textContent))
    .toEqual(['Streak 3 · Sealed 120.00M · First hit 09:31'])
  // With a sector open on a phone, the list is not rendered at all, so no sector rows remain.
  expect(textsOf('.board-item')).toEqual([])
  // This is now the back button, whose name is the sector alone. The pattern used earlier was
  // needed because a sector's button also includes its flow and member count.
  await page.getByRole('button', { name: 'Banks' }).click()
  await expect.poll(() => textsOf('.board-item').length).toBe(2)
})
