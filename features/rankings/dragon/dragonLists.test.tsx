/*
 * Renders the dragon-tiger views in a browser page and checks the texts, signs, tooltips and
 * actions that a user meets. Some tests hand a view a ready state, cast to its type and holding
 * just the fields that the view needs. Others render `DragonBoard` or `TopListSummaryCard` over a
 * stubbed `fetch`, so that loading, stores and views run together. Most read the page through
 * `textsIn` and `rowsOf` and compare whole lists, so an extra, missing or misplaced element fails
 * as well as a wrong one.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { figuresIn, hintsIn, miscoloredIn } from '#agent/answers/blocks/blocks.testing.ts'
import { getAskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { MarketInstrumentContext } from '#features/market/MarketInstrument.ts'
import { listedShareOf } from '#features/rankings/listedShares.ts'
import { resolveAndOpenStock } from '#market-data/instruments/resolveAndOpenStock.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { DragonBoardEntry } from '#packages/core/wire/dragonTiger.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { BranchDetailView } from './BranchDetailView.tsx'
import { BranchRankView } from './BranchRankView.tsx'
import { buildDailyViewModel, type DailyEntryView } from './dailyEntries.ts'
import { DragonBoard } from './DragonBoard.tsx'
import { DragonDailyView } from './DragonDailyView.tsx'
import type { HotMoneyViewModel } from './hotMoney.ts'
import { HotMoneyRadarView } from './HotMoneyRadarView.tsx'
import { subscribeDragonTradeDate } from './dragonTradeDate.ts'
import { DailyEntryCard } from './ListingCard.tsx'
import { TopListSummaryCard } from './TopListSummaryCard.tsx'
import type { DragonBoardState } from './useDragonBoard.ts'
import { NO_LIMIT_POOL } from './useLimitPool.ts'
import { useSeatWatchStore } from './useSeatWatchStore.ts'

// Vitest lifts this above the imports, so the views receive the mock. The tests can then check
// which stock would be opened without opening a chart.
vi.mock('#market-data/instruments/resolveAndOpenStock.ts', () => ({ resolveAndOpenStock: vi.fn() }))

const DAY = '2026-03-03'
const ignore = () => {}

// The expected texts are English. Stock names go by the code and not by the name in the data:
// `Spirits` and `Wu` both appear as Lanchuan Spirits for 600519.SH.
beforeEach(() => speak('en'))

/**
 * Reads the whole document in its order, hidden elements included, so selectors must leave out
 * what should not count.
 */
const textsIn = (selector: string) => Array.from(document.querySelectorAll(selector), ({ textContent }) => textContent)

/**
 * Includes head rows. A row can have fewer cells than the head: the bars for sold and bought share
 * one cell, whose title gives both amounts.
 */
const rowsOf = (table: string) =>
  Array.from(document.querySelectorAll<HTMLTableRowElement>(`${table} tr`), ({ cells }) =>
    // Bars say in their tooltip what they show.
    Array.from(cells, ({ textContent, title }) => textContent || title),
  )

test('what a known trader bought stands under bought, and what they sold under sold', async () => {
  // Three different amounts, so that any two of them swapped would show in the expected rows.
  const amounts = { buyAmount: 50_000_000, sellAmount: 20_000_000, netAmount: 30_000_000 }
  const state = {
    tradeDate: DAY,
    traders: [
      { hmName: 'X', stockCount: 4, ...amounts },
      { hmName: 'Y', stockCount: 1, buyAmount: 0, sellAmount: 5_000_000, netAmount: -5_000_000 },
    ],
    selectedTrader: 'X',
    selectedTraderDetails: [
      { tradeDate: DAY, tsCode: '600519.SH', tsName: 'Spirits', ...amounts },
      { tradeDate: '2025-12-31', tsCode: '000001.SZ', tsName: 'Bank', ...amounts },
    ],
    error: null,
    detailError: null,
  } as unknown as HotMoneyViewModel
  const select = vi.fn()
  await render(<HotMoneyRadarView state={state} onSelectHm={select} onRefresh={ignore} />)
  expect(textsIn('.rankings-bar > span')).toEqual([DAY, '2 traders'])
  expect([...rowsOf('.traders'), ...rowsOf('.deals')]).toEqual([
    ['Trader', 'Sold', 'Bought', 'Net'],
    ['X 4', '20.0M / 50.0M', '+30.0M'],
    ['Y 1', '5.0M / 0', '−5.0M'],
    ['Date', 'Stock', 'Buy', 'Sell', 'Net'],
    ['2026-03-03', 'Lanchuan Spirits', '50.0M', '20.0M', '+30.0M'],
    ['2025-12-31', 'Jingzhou Bank', '50.0M', '20.0M', '+30.0M'],
  ])
  expect(miscoloredIn(document)).toEqual([])
  // Both bars have the scale of the largest.
  const bars = Array.from(document.querySelectorAll<HTMLElement>('.traders i'), ({ style }) => style.width)
  // Each side has half of the width, and X's purchase of 50M, the largest amount on either side,
  // fills its half. On that scale X's sale of 20M takes 20%, and Y's sale of 5M takes 5%. The sold
  // bar comes first in each pair.
  expect(bars).toEqual(['20%', '50%', '5%', '0%'])
  expect(textsIn('.traders [data-selected] button')).toEqual(['X 4'])
  // The state is fixed, so X stays selected throughout. Pressing the selected trader again asks
  // for none.
  await page.getByRole('button', { name: 'X 4', pressed: true }).click()
  expect(select).toHaveBeenLastCalledWith(undefined)
  await page.getByRole('button', { name: 'Y 1', pressed: false }).click()
  await page.getByRole('button', { name: 'Close the trader' }).click()
  // Closing passes no argument at all, which the list of calls tells apart from an explicit
  // undefined.
  expect(select.mock.calls).toEqual([[undefined], ['Y'], []])
  await page.getByRole('button', { name: 'Jingzhou Bank' }).click()
  expect(resolveAndOpenStock).toHaveBeenLastCalledWith({ displaySymbol: '000001.SZ', market: 'SZ' })
})

/**
 * The net amount is derived, so a test cannot give a seat figures that contradict each other.
 */
function seat(exalter: string, buy: number, sell: number) {
  const subject = { entityType: 'branch', entityId: exalter, displayName: exalter, rawName: exalter }
  return { exalter, subject, buy, sell, netBuy: buy - sell }
}

test('a listing tells its day and who stands out, and opened what each seat has done', async () => {
  // The figures below follow from a turnover of 400M. A seat's share is its net amount without the
  // sign: 50M / 400M = 12.5%. The top buyer's 15% is 60M / 400M, by what it bought and not by its
  // net. Purchases of 60M against sales of 40M make 60% bought.
  const entry = {
    list: {
      tradeDate: DAY,
      tsCode: '600519.SH',
      name: 'Spirits',
      pctChange: -9.98,
      netAmount: 30e6,
      amount: 400e6,
      reason: '连续三个交易日内，涨幅偏离值累计达到20%的证券',
    },
    insts: [seat('North Street', 60e6, 10e6), seat('South Street', 0, 20e6), seat('岚桥证券股份有限公司总部', 0, 10e6)],
    seatCounts: { buy: 5, sell: 4, reasons: 2 },
  } as unknown as DailyEntryView
  const choices = { isWatchlist: true, isAskBusy: false, isDetailLoading: false, isExpanded: true }
  const openSeat = vi.fn()
  useSeatWatchStore.setState({ seats: ['South Street'] })
  // A star has no text, so its parent tells which seat is marked.
  const watchedSeats = () =>
    Array.from(document.querySelectorAll('.seat-star'), (star) => star.parentElement!.textContent)
  const acts = { onSelectStock: ignore, onAskStock: ignore, onToggleExpand: ignore, onOpenSeat: openSeat }
  const { rerender } = await render(<DailyEntryCard entry={entry} {...choices} {...acts} />)
  // The change and the net amount have opposite signs here, so a sign taken from the wrong figure
  // would show.
  const signed = document.querySelectorAll<HTMLElement>('.listing > [data-sign]')
  expect(Array.from(signed, ({ dataset, textContent }) => [dataset['sign'], textContent])).toEqual([
    ['-1', '−9.98%'],
    ['1', '+30.0M'],
  ])
  expect(textsIn('.listing__facts')).toEqual(['600519.SH3-day riseAI3 days'])
  expect(document.querySelector('.listing .ks-badge--up')?.textContent).toBe('3-day rise')
  expect(page.getByRole('img', { name: 'In the watchlist' }).query()).not.toBeNull()
  expect(rowsOf('.seat-table')).toEqual([
    ['Seat', 'Buy', 'Sell', 'Net buy', 'Share'],
    ['North StreetAI', '60.0M', '10.0M', '+50.0M', '12.5%'],
    ['South StreetAI', '0', '20.0M', '−20.0M', '5.0%'],
    ['岚桥总部quantAI', '0', '10.0M', '−10.0M', '2.5%'],
  ])
  expect(miscoloredIn(document)).toEqual([])
  expect(watchedSeats()).toEqual(['South Street'])
  // The pattern wants something before the name, which picks the button that asks about the seat
  // and not the one that bears just its name.
  await page.getByRole('button', { name: /.+South Street$/ }).click()
  expect(getAskAiMenuState()).toMatchObject({
    values: { seat: 'South Street' },
    data: { dataDate: DAY, seat: { name: 'South Street' } },
  })
  // The same card closed: the seats now stand in two groups, buyers first, and both sellers share
  // the second.
  await rerender(<DailyEntryCard entry={entry} {...choices} {...acts} isExpanded={false} />)
  expect({ signals: textsIn('.listing__signals > span'), seats: textsIn('.listing__seats > div') }).toEqual({
    signals: ['60% bought', '1 quant', 'top buyer 15%'],
    seats: ['North Street+50.0M', 'South Street−20.0M岚桥总部−10.0M'],
  })
  expect(watchedSeats()).toEqual(['South Street−20.0M'])
  // The tooltip keeps the full name of a seat whose visible name is shortened. The 9 seats are the
  // 5 and 4 of `seatCounts`, not the three in `insts`.
  expect(hintsIn(document)).toEqual([
    'Open the chart of Lanchuan Spirits',
    "The buyers' part of what the listed seats traded",
    'Seats of quantitative funds: 1',
    "The largest buyer's part of the day's turnover",
    '9 seats: 5 bought most, 4 sold most. Listed for 2 reasons.',
    'What North Street has traded lately',
    'What South Street has traded lately',
    'What 岚桥证券股份有限公司总部 has traded lately',
  ])
  await page.getByRole('button', { name: 'South Street' }).click()
  expect(openSeat).toHaveBeenLastCalledWith('South Street')
})

test('the mark of a listing has the colour of its limit, or of the reason for which it is listed', async () => {
  const list = { tradeDate: DAY, tsCode: '600519.SH', name: '', pctChange: 0, netAmount: 0, amount: 1 }
  const choices = { isWatchlist: false, isAskBusy: false, isDetailLoading: false, isExpanded: false }
  const acts = { onSelectStock: ignore, onAskStock: ignore, onToggleExpand: ignore, onOpenSeat: ignore }
  // The third column has two uses: the limit statistic for a stock with a limit, and the reason
  // for one without.
  const listings = [
    ['U', 1, ''],
    ['U', 3, '5/3'],
    ['D', 1, ''],
    ['Z', 0, ''],
    ['', 0, '日涨幅偏离值达到7%的前5只证券'],
    ['', 0, '日跌幅偏离值达到7%的前5只证券'],
    ['', 0, '日换手率达到20%的前5只证券'],
  ] as const
  await render(
    listings.map(([limit, limitTimes, text], place) => {
      // An empty limit mark becomes null, which makes the badge fall back on the reason. A stock
      // with a limit gets an empty reason, so its badge can come only from the limit.
      const entry = {
        list: { ...list, reason: limit ? '' : text },
        insts: [],
        limit: limit ? { limit, limitTimes, upStat: text } : null,
      }
      return <DailyEntryCard key={place} entry={entry as unknown as DailyEntryView} {...choices} {...acts} />
    }),
  )
  // Joins the label with the colour found in the class name; a badge without one of the three
  // would read `undefined` and fail.
  const marks = Array.from(
    document.querySelectorAll('.ks-badge'),
    ({ className, textContent }) => `${textContent} ${/--(up|down|neutral)/.exec(className)?.[1]}`,
  )
  expect(marks).toEqual([
    'First limit-up up',
    '3 limit-ups up',
    'Limit-down down',
    'Limit-up opened neutral',
    'Rise up',
    'Drop down',
    'Turnover rate neutral',
  ])
  // The statistic `5/3` puts the days first, hence 3 of 5.
  expect(hintsIn(document)).toContain('At the upper limit for 3 days in a row\nDays at the upper limit: 3 of 5')
})

test('each head of the table sorts by its own figure, a second press turns the order, and a filter outlasts both', async () => {
  const heads = ['Change', 'Turnover', 'Net buy', 'Institutions', 'Top buyer']
  // Each stock leads in one figure, and bears the name of its head. The last one has sold.
  const entries = heads.map((name, place) => {
    // The stock at place p has 90 in its own figure and 10 + p in the others. Sorting by a head
    // must therefore bring the stock of the same name to the top, and the remaining order is known
    // too.
    const [pctChange, turnoverRate, netBuy, institutionNetBuy, topBuy] = heads.map((_, index) =>
      index === place ? 90 : 10 + place,
    )
    return {
      entryId: name,
      asOf: DAY,
      subject: { subjectId: name, symbol: `90000${place}.SH`, displayName: name },
      metrics: { pctChange, turnoverRate, netBuy: place === 4 ? -netBuy! : netBuy, institutionNetBuy, amount: 100 },
      reason: { displayName: '连续三个交易日内，涨幅偏离值累计达到20%的证券' },
      buySeats: [seat('North Street', topBuy!, 0), seat('South Street', 5, 5)],
      sellSeats: [],
    } as unknown as DragonBoardEntry
  })
  const rest = {
    loading: false,
    error: null,
    quality: 'complete',
    expandedEntryId: null,
    expandedDetail: null,
  } as const
  // Built by the real function, so the test also covers the way from the metrics of the board to
  // the figures shown.
  const state = buildDailyViewModel({ ...rest, effectiveAsOf: DAY, entries }, NO_LIMIT_POOL, t)
  const choices = { expandedEntryId: null, isDetailLoading: false, selectedDate: undefined }
  const selectDate = vi.fn()
  const acts = { onSelectDate: selectDate, onOpenSeat: ignore, onToggleEntry: ignore, onRefresh: ignore }
  const list = <DragonDailyView state={state} {...choices} {...acts} onLoadSeats={async () => []} />
  const { unmount } = await render(list)
  const names = () => Array.from(document.querySelectorAll('.listing__name'), ({ textContent }) => textContent)

  const dates = page.getByRole('combobox', { name: 'Trading day' })
  // Takes the second option, whose text is its date without the year.
  const { value, text } = (dates.element() as HTMLSelectElement).options[1]!
  expect(text).toBe(value.slice('YYYY-'.length))
  await dates.selectOptions(value)
  expect(selectDate).toHaveBeenLastCalledWith(value)
  await page.getByRole('button', { name: 'Show as a table' }).click()
  // The list starts in the order of net amounts without their signs: 90, 14, 13, 11, 10. Top
  // buyer, with -14, is second, and the stock named Change comes last.
  expect(figuresIn(document).at(-1)).toBe('Change10%3-day rise1 back and forth3 daysAI +90.00%10.0% +10+10')
  // Only the stock named Top buyer has a buyer with 90 of the turnover of 100. The others stay
  // between 10% and 13%.
  expect(textsIn('[data-strong]')).toEqual(['90%'])
  expect(miscoloredIn(document)).toEqual([])
  const hints = ['Top buyer', 'Change', 'Turnover', 'Net buy', 'Institutions'].map((head) => `Sort by: ${head}`)
  expect(hintsIn(document.querySelector('.compact-listing--head')!)).toEqual(hints)
  const figures = '.compact-listing:not(.compact-listing--head) span[role="cell"]'
  // Each head is pressed once, so each sort is a fresh descending one. The place of the first 90
  // among the cells shows that the figure stands in the column of its own head.
  for (const [place, head] of heads.entries()) {
    await page.getByRole('columnheader', { name: head, exact: true }).getByRole('button').click()
    await expect.poll(() => names()[0]).toBe(head)
    // The largest buyer stands before the others, below the name.
    expect(textsIn(figures).findIndex((text) => text.includes('90'))).toBe((place + 1) % heads.length)
  }
  // 900002.SH is the stock at place 2, named Net buy. The option's text carries the number of
  // matches.
  useAppStore.setState({ watchlist: [listedShareOf('900002.SH')] })
  await page.getByRole('combobox', { name: 'Filter' }).selectOptions('Watchlist 1')
  await expect.poll(names).toEqual(['Net buy'])
  // The click on the download link is silenced so that no file is saved, and the content is taken
  // from the blob handed to `createObjectURL`.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  const toAddress = vi.spyOn(URL, 'createObjectURL')
  onTestFinished(() => void vi.restoreAllMocks())
  await page.getByRole('button', { name: 'Export the list' }).click()
  const saved = await (toAddress.mock.lastCall![0] as Blob).text()
  // One head line and one row: the export holds the filtered list, not all five stocks.
  expect(saved.trim().split('\n')).toHaveLength(2)
  // The stock named Top buyer has sold, so four remain. By change they stand at 90, 13, 12 and 11.
  await page.getByRole('combobox', { name: 'Filter' }).selectOptions('Net bought 4')
  await page.getByRole('columnheader', { name: 'Change', exact: true }).getByRole('button').click()
  await expect.poll(names).toEqual(['Change', 'Institutions', 'Net buy', 'Turnover'])
  // The second press turns the order while the filter stays.
  await page.getByRole('columnheader', { name: 'Change', exact: true }).getByRole('button').click()
  await expect.poll(names).toEqual(['Turnover', 'Net buy', 'Institutions', 'Change'])
  // Choosing from the list starts descending again, although the last press had left the order
  // ascending: 13, 12, 11, 10 by top buyer.
  await page.getByRole('combobox', { name: 'Order' }).selectOptions('Top buyer')
  await expect.poll(names).toEqual(['Institutions', 'Net buy', 'Turnover', 'Change'])
  // A new mount has no state of the old one, so whatever is still in force was stored. The 5 rows
  // are the head and four stocks, which shows that the table layout was kept as well.
  await unmount()
  await render(list)
  expect({ names: names(), rows: textsIn('.compact-listing').length }).toEqual({
    names: ['Institutions', 'Net buy', 'Turnover', 'Change'],
    rows: 5,
  })
})

test('each figure of a branch stands behind its own name', async () => {
  // The same trades serve the summary and the single stock. Bought 60M of 80M gives 75% / 25%, and
  // the win rate is another 75%.
  const trades = { totalBuy: 60e6, totalSell: 20e6, totalNet: 40e6, appearances: 4, winRateT1: 0.75 }
  const summary = { ...trades, stockCount: 3, newCount: 1, repeatCount: 2, samples: 9, avgT1: -1.5 }
  const item = {
    entryId: 'A',
    subject: { symbol: '600519.SH', displayName: 'Spirits' },
    metrics: { ...trades, nextDayPct: 2.5, lastTradeDate: DAY },
  }
  const state = {
    entity: { displayName: 'North Street' },
    days: 30,
    branch: { summary, items: [item], loading: false, error: null },
  } as unknown as DragonBoardState['seat']
  const leave = vi.fn()
  await render(<BranchDetailView state={state} windowSelect={null} onBack={leave} onRetry={ignore} />)
  // Pairs names and values by position, so one column out of place puts a wrong value behind each
  // later name.
  const behind = (names: string[], values: string[]) =>
    Object.fromEntries(names.map((name, place) => [name, values[place]]))
  expect(behind(textsIn('.branch dt'), textsIn('.branch dd'))).toEqual({
    'Net buying': '+40.0M',
    'Bought / sold': '75% / 25%',
    'New / repeated': '1/2',
    'Rose next day': '75%',
    'Average next day': '−1.50%',
  })
  expect(behind(textsIn('.branch-stocks thead span'), textsIn('.branch-stocks tbody :is(th, td) > *'))).toEqual({
    Stock: 'Lanchuan Spirits',
    Times: '4 times',
    Bought: '60.0M',
    Sold: '20.0M',
    'Net buying': '+40.0M',
    'Next day': '+2.50%',
    'Win rate': '75%',
    Last: '03-03',
  })
  expect(textsIn('.branch p')).toEqual(['30 days · 4 times on the list · 3 stocks'])
  expect(hintsIn(document)).toEqual(['Export 1 row', 'Listings with a next day: 9', '600519.SH'])
  expect(miscoloredIn(document)).toEqual([])
  // Although 75% appears several times, a single figure may be marked as strong.
  expect(textsIn('[data-strong]')).toEqual(['75%'])
  await page.getByRole('button', { name: 'Branches' }).click()
  expect(leave).toHaveBeenCalledTimes(1)
  // The second label exists only after the first press has taken effect, so finding it proves the
  // change of state. Together the two presses leave no seat watched.
  for (const label of ['Watch this branch', 'Stop watching this branch']) {
    await page.getByRole('button', { name: label }).click()
  }
  expect(useSeatWatchStore.getState().seats).toEqual([])
})

test('the branches are found by name and period, and one that is watched has its star', async () => {
  const metrics = { totalNet: -40e6, appearances: 4, stockCount: 3, lastTradeDate: DAY }
  const item = { entryId: 'A', position: 7, subject: { displayName: 'North Street' }, metrics }
  const state = {
    items: [item],
    days: 60,
    search: 'Street',
    entity: null,
    loading: false,
    error: null,
  } as unknown as DragonBoardState['seat']
  const acts = { onDaysChange: vi.fn(), onSearch: vi.fn(), onSelectEntity: vi.fn() }
  // The star goes by the name of the seat, so the store gets the name shown in the row and not the
  // entry's id.
  useSeatWatchStore.setState({ seats: ['North Street'] })
  await render(<BranchRankView state={state} visible {...acts} onRefresh={ignore} />)
  expect(textsIn('.rank-rows .rank-row > *')).toEqual(['7', 'North Street', '−40.0M', '4 times · 3 stocks', '03-03'])
  expect(document.querySelectorAll('.rank-rows .seat-star')).toHaveLength(1)

  await page.getByRole('combobox', { name: 'Period' }).selectOptions('90 days')
  const search = page.getByPlaceholder('Search branches')
  await expect.element(search).toHaveValue('Street')
  await search.fill('South')
  // `requestSubmit` sends the form as a user would, with its submit event; a plain `submit()`
  // would skip the handler.
  search.element().closest('form')!.requestSubmit()
  await page.getByRole('button', { name: 'North Street' }).click()
  // The calls come in the order in which `acts` names them: period, search, branch. Choosing a
  // branch hands over the whole item, not just its name.
  expect(Object.values(acts).map(({ mock }) => mock.lastCall)).toEqual([[90], ['South'], [item]])
  // An emptied field searches at once, with no submit.
  await search.fill('')
  expect(acts.onSearch).toHaveBeenLastCalledWith('')
})

test('a seat leads to the trader or the branch behind it, and each list says when it was read', async () => {
  // Only `Date` is faked. With fake timers as well, whatever waits on a timer would stand still.
  vi.useFakeTimers({ now: Date.parse('2026-03-03T20:00+08:00'), toFake: ['Date'] })
  adoptCredentials('ann', 'ann')
  useAuthStore.setState({ isLoggedIn: true })
  // Collects the parameters of each history request: the kind of entity, its id and the number of
  // days.
  const asked: string[] = []
  // The seat's name, the shown name and the id all differ for a trader, so the test can see which
  // one a button shows and which one a request sends.
  const seatOf = (entityType: string, name: string, displayName: string) => {
    const bought = seat(name, 60e6, 10e6)
    return { ...bought, subject: { ...bought.subject, entityType, entityId: `id of ${displayName}`, displayName } }
  }
  const buySeats = [seatOf('hot_money', 'North Street', 'Chen'), seatOf('branch', 'South Street', 'South Street')]
  const traded = { totalBuy: 60e6, totalSell: 10e6, totalNet: 50e6 }
  const subject = { subjectId: 'id of Wu', symbol: '600519.SH', displayName: 'Wu' }
  const reason = { displayName: '日涨幅偏离值达到7%的前5只证券' }
  const item = { entryId: 'A', asOf: DAY, subject, reason, metrics: traded, buySeats }
  // One answer serves each route. Paths outside `/dragon/` get no items, so other lists on the
  // page stay empty.
  vi.stubGlobal('fetch', async (address: string) => {
    const { pathname, searchParams } = new URL(address, location.href)
    if (pathname === DATA_ROUTES.dragonHistory) asked.push([...searchParams.values()].join(' '))
    const items = pathname.includes('/dragon/') ? [item] : []
    // East Street is missing from the item's own seats and comes only with the detail, so its
    // button proves that the full seats were loaded.
    const seats = [...buySeats, seatOf('branch', 'East Street', 'East Street')]
    return Response.json({ data: { items, seats }, meta: { quality: 'complete', effectiveAsOf: DAY } })
  })
  onTestFinished(() => {
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })
  await render(<DragonBoard />)
  const readAt = () => (page.getByRole('button', { name: 'Refresh' }).element() as HTMLElement).title
  await expect.poll(readAt).toBe('Refresh · read at 20:00')
  await page.getByRole('button', { name: 'Show all seats' }).click()
  await expect.element(page.getByRole('button', { name: 'East Street', exact: true })).toBeVisible()
  await page.getByRole('button', { name: 'Hide the seats' }).click()
  // The seats are hidden again by now, yet the question must carry all three, East Street among
  // them.
  await page.getByRole('button', { name: /^Ask.+Lanchuan Spirits$/ }).click()
  const names = ['North Street', 'South Street', 'East Street']
  await expect
    .poll(() => getAskAiMenuState())
    .toMatchObject({ values: { date: DAY, reason: 'Rise' }, data: { seats: names.map((name) => ({ name })) } })

  // The clock moves on before the next list is read, so 20:05 can only be the reading time of that
  // list and not of the first one.
  vi.setSystemTime(Date.parse('2026-03-03T20:05+08:00'))
  await page.getByRole('button', { name: 'Chen' }).click()
  await expect.poll(() => textsIn('.trader-deals h3')).toEqual(['Chen 30 days'])
  await expect.poll(readAt).toBe('Refresh · read at 20:05')
  // The first press opens Wu, the second closes the trader again. The requests checked at the end
  // show Wu once, so closing reads nothing.
  await page.getByRole('button', { name: 'Wu 0' }).click()
  await expect.poll(() => textsIn('.trader-deals h3')).toEqual(['Wu 30 days'])
  await page.getByRole('button', { name: 'Wu 0' }).click()
  await expect.poll(() => textsIn('.trader-deals h3')).toEqual([])
  await page.getByRole('tab', { name: 'Daily list' }).click()
  await page.getByRole('button', { name: 'South Street' }).click()
  await expect.element(page.getByRole('heading', { name: 'South Street' })).toBeVisible()
  await page.getByRole('combobox', { name: 'Period' }).selectOptions('90 days')
  // Traders are read over 30 days and a branch over 60, until the user chooses 90. Comparing the
  // whole list also rules out repeated requests.
  await expect
    .poll(() => asked)
    .toEqual([
      'hot_money id of Chen 30',
      'hot_money id of Wu 30',
      'branch id of South Street 60',
      'branch id of South Street 90',
    ])
  await page.getByRole('button', { name: 'Lanchuan Spirits' }).click()
  expect(resolveAndOpenStock).toHaveBeenLastCalledWith({ displaySymbol: '600519.SH', market: 'SH' })
  expect(miscoloredIn(document)).toEqual([])
})

test('a list that has failed offers a second try, or the sign-in that it needs', async () => {
  const failed = { tradeDate: DAY, loading: false, partialReason: undefined, limitPool: NO_LIMIT_POOL, entries: [] }
  const refresh = vi.fn()
  const acts = { onSelectDate: ignore, onOpenSeat: ignore, onToggleEntry: ignore, onLoadSeats: async () => [] }
  const props = { ...acts, expandedEntryId: null, isDetailLoading: false, selectedDate: undefined, onRefresh: refresh }
  const { rerender } = await render(<DragonDailyView {...props} state={{ ...failed, error: 'Broken' }} />)
  await page.getByRole('button', { name: 'Try again' }).click()
  expect(refresh).toHaveBeenCalledTimes(1)
  // The same view with the error `Unauthorized` offers the sign-in instead, and pressing it opens
  // the account dialog through the app store.
  await rerender(<DragonDailyView {...props} state={{ ...failed, error: 'Unauthorized' }} />)
  await page.getByRole('button', { name: 'Sign in' }).click()
  expect(useAppStore.getState().accountModalVisible).toBe(true)
})

test('what stands out of a listing says who bought and who sold', async () => {
  const list = { tradeDate: DAY, tsCode: '600519.SH', name: '', pctChange: 5, netAmount: 1, amount: 1e9, reason: '' }
  const choices = { isWatchlist: false, isAskBusy: false, isDetailLoading: false, isExpanded: false }
  const acts = { onSelectStock: ignore, onAskStock: ignore, onToggleExpand: ignore, onOpenSeat: ignore }
  // Unmounts after reading, so that the next call finds only its own card. The first signal, the
  // buyers' part, is cut off because another test covers it.
  const signalsOf = async (...insts: ReturnType<typeof seat>[]) => {
    const entry = { list, insts } as unknown as DailyEntryView
    const { unmount } = await render(<DailyEntryCard entry={entry} {...choices} {...acts} />)
    const signals = document.querySelectorAll<HTMLElement>('.listing__signals > span')
    const told = Array.from(signals, ({ textContent, title, dataset }) => [textContent, title, dataset['sign']])
    await unmount()
    return told.slice(1)
  }
  // The top buyer's 20M of 1,000M is 2%. Seat X bought 20M and sold 18M, and the smaller of the
  // two is what cancels out.
  expect(await signalsOf(seat('机构专用', 0, 30e6), seat('X', 20e6, 18e6))).toEqual([
    ['institutions −30.0M', 'Institutions on 1 seat sold 30.0M net', '-1'],
    ['top buyer 2%', "The largest buyer's part of the day's turnover", undefined],
    ['1 back and forth', 'Seats that bought and sold alike: 1. 18.0M of it cancels out.', undefined],
  ])
  // The core seat bought 40M and the other institution sold 10M. The tooltip counts both, hence
  // 30M net, while the label counts only the core seat.
  const [core] = await signalsOf(seat('公募基金专用', 40e6, 0), seat('机构专用', 0, 10e6))
  expect(core).toEqual(['1 core seat', 'Core institutions on 1 seat. All institutions: net bought 30.0M.', '1'])
})

test('the market tab tells of the last day on the list', async () => {
  adoptCredentials('ann', 'ann')
  useAuthStore.setState({ isLoggedIn: true })
  const listedOn = (asOf: string, pctChange: number) => {
    const metrics = { pctChange, netBuy: -30e6, lAmount: 90e6, buySeatCount: 5, sellSeatCount: 4 }
    const reason = { displayName: '日涨幅偏离值达到7%的前5只证券' }
    return { entryId: asOf, asOf, subject: { subjectId: '600519.SH', symbol: '600519.SH' }, metrics, reason }
  }
  // The older day comes first on purpose: the card must find the latest one and not just take the
  // first of the answer.
  const items = [listedOn('2026-02-03', 1), listedOn(DAY, -9.98)]
  // Two gaps lie before the latest listing and one after it, and only the later one may be
  // counted.
  const coverage = { missingDates: ['2026-02-04', '2026-02-05', '2026-03-04'] }
  vi.stubGlobal('fetch', async () => Response.json({ data: { items, coverage }, meta: { quality: 'complete' } }))
  onTestFinished(() => void vi.unstubAllGlobals())
  await render(
    <MarketInstrumentContext value={listedShareOf('600519.SH')}>
      <TopListSummaryCard />
    </MarketInstrumentContext>,
  )
  await expect.poll(() => figuresIn(document)).toEqual(['Change −9.98%', 'Net buying −30.0M', 'Seats 5 bought, 4 sold'])
  expect({ day: textsIn('.market-section__note'), notes: textsIn('.market-note'), hints: hintsIn(document) }).toEqual({
    day: [DAY],
    notes: ['Reason: Rise', 'Newer days whose list is still missing: 1'],
    hints: ['Last day on the list', 'The listed seats bought 30.0M', 'Rise', 'Show the whole Dragon-Tiger list'],
  })
  expect(miscoloredIn(document)).toEqual([])
  const openDay = vi.fn()
  // Subscribed before the press, so that the request for the day finds a listener.
  subscribeDragonTradeDate(openDay)
  await page.getByRole('button', { name: 'Show the whole list' }).click()
  expect(openDay).toHaveBeenLastCalledWith(DAY)
})

// The middle case has just the current day missing, which is pending and does not count as a gap.
// In the last case 2026-03-02 is a real gap, so 1 is reported and not 2.
test.each([
  { missingDates: [], told: 'Not listed in 90 days' },
  { missingDates: [DAY], told: "Not listed in 90 days. Today's list is still to come." },
  { missingDates: ['2026-03-02', DAY], told: 'Days without a listing: 2. Days still missing: 1.' },
])('a share that was not on the list says "$told"', async ({ missingDates, told }) => {
  // Noon in Beijing, before the day's list comes out at 18:00, is what makes the list of that day
  // pending.
  vi.useFakeTimers({ now: Date.parse(`${DAY}T12:00+08:00`), toFake: ['Date'] })
  adoptCredentials('ann', 'ann')
  useAuthStore.setState({ isLoggedIn: true })
  const coverage = { coveredDates: ['2026-02-26', '2026-02-27'], missingDates }
  vi.stubGlobal('fetch', async () => Response.json({ data: { items: [], range: { rangeDays: 90 }, coverage } }))
  onTestFinished(() => {
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })
  await render(
    <MarketInstrumentContext value={listedShareOf('600519.SH')}>
      <TopListSummaryCard />
    </MarketInstrumentContext>,
  )
  await expect.poll(() => textsIn('.market-note')).toEqual([told])
})

test('a list without rows says why, and one that failed can be read again', async () => {
  const rest = { loading: false, error: null, partialReason: undefined }
  const traders = { ...rest, tradeDate: DAY, traders: [], selectedTrader: null, selectedTraderDetails: [] }
  const retry = vi.fn()
  // This and the builders below lay a few changes over a quiet state without rows or errors, so
  // each case names only what sets it apart.
  const radar = (changes: object) => {
    const state = { ...traders, detailLoading: false, detailError: null, ...changes } as HotMoneyViewModel
    return <HotMoneyRadarView state={state} onSelectHm={ignore} onRefresh={retry} />
  }
  const seatState = { ...rest, items: [], days: 30, search: '', entity: null }
  const branches = (changes: object) => {
    const state = { ...seatState, ...changes } as unknown as DragonBoardState['seat']
    const acts = { onDaysChange: ignore, onSearch: ignore, onSelectEntity: ignore, onRefresh: retry }
    return <BranchRankView state={state} visible {...acts} />
  }
  // Goes through the same view as the list of branches; the entity is what makes it show a single
  // branch.
  const branch = (changes: object) =>
    branches({ entity: { displayName: 'North Street' }, branch: { ...rest, summary: {}, items: [], ...changes } })
  const daily = (changes: object) => {
    const state = { ...rest, tradeDate: DAY, limitPool: NO_LIMIT_POOL, entries: [], ...changes }
    const acts = { onSelectDate: ignore, onOpenSeat: ignore, onToggleEntry: ignore, onLoadSeats: async () => [] }
    const choices = { expandedEntryId: null, isDetailLoading: false, selectedDate: undefined }
    return <DragonDailyView state={state} {...choices} {...acts} onRefresh={retry} />
  }
  const { container, rerender } = await render(radar({}))
  // Each text joins all messages on the screen in their order on the page. A partial answer or a
  // failed detail must therefore add its message and not replace the other one.
  for (const [screen, told] of [
    [radar({}), "No known trader on this day's list"],
    [radar({ partialReason: 'Some' }), "SomeNo known trader on this day's list"],
    [radar({ error: 'Broken' }), 'Failed to load the Dragon-Tiger listBrokenTry again'],
    [radar({ selectedTrader: 'X' }), "No known trader on this day's listNothing on record for these days"],
    [radar({ selectedTrader: 'X', detailError: 'Broken' }), "No known trader on this day's listBrokenTry again"],
    [branches({}), 'No branch found'],
    [branches({ error: 'Broken' }), 'Failed to load the branchesBrokenTry again'],
    [branch({}), 'Nothing traded in this periodChoose a longer period.'],
    [branch({ error: 'Broken' }), 'Failed to load this branchBrokenTry again'],
    [daily({}), "No list for this dayA day's list comes out at 18:00 Beijing time."],
    [daily({ error: 'Broken', partialReason: 'Some' }), 'SomeFailed to load the Dragon-Tiger listBrokenTry again'],
  ] as const) {
    await rerender(screen)
    // The screens share one mock, so the calls of the case before must not count.
    retry.mockClear()
    // Leaves out messages inside a list that is mounted but hidden, which would otherwise join the
    // text.
    const shown = '.rankings-list:not([hidden]) :is(.ks-empty-state, .error-state, .rankings-note), .rankings-notice'
    expect(textsIn(shown).join('')).toBe(told)
    // Without a retry button nothing is pressed, and the check below then demands zero calls. So
    // the texts and the working buttons are tested against each other.
    container.querySelector<HTMLElement>('.error-state__retry')?.click()
    expect(retry).toHaveBeenCalledTimes(told.endsWith('Try again') ? 1 : 0)
  }
})
