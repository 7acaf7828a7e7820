import { beforeEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { listedShareOf } from '#features/rankings/listedShares.ts'
import type { DragonBoardEntry } from '#packages/core/wire/dragonTiger.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { BranchDetailView } from './BranchDetailView.tsx'
import { buildDailyViewModel, type DailyEntryView } from './dailyEntries.ts'
import { DragonDailyView } from './DragonDailyView.tsx'
import type { HotMoneyViewModel } from './hotMoney.ts'
import { HotMoneyRadarView } from './HotMoneyRadarView.tsx'
import { DailyEntryCard } from './ListingCard.tsx'
import type { DragonBoardState } from './useDragonBoard.ts'
import { NO_LIMIT_POOL } from './useLimitPool.ts'

const DAY = '2026-03-03'
const ignore = () => {}

beforeEach(() => speak('en'))

const rowsOf = (table: string) =>
  Array.from(document.querySelectorAll<HTMLTableRowElement>(`${table} tr`), ({ cells }) =>
    // Bars say in their tooltip what they show.
    Array.from(cells, ({ textContent, title }) => textContent || title),
  )

test('what a known trader bought stands under bought, and what they sold under sold', async () => {
  const amounts = { buyAmount: 50_000_000, sellAmount: 20_000_000, netAmount: 30_000_000 }
  const state = {
    traders: [{ hmName: 'X', stockCount: 4, ...amounts }],
    selectedTrader: 'X',
    selectedTraderDetails: [{ tradeDate: DAY, tsCode: '600519.SH', tsName: 'Spirits', ...amounts }],
    error: null,
    detailError: null,
  } as unknown as HotMoneyViewModel
  await render(<HotMoneyRadarView state={state} onSelectHm={ignore} onRefresh={ignore} />)
  expect([...rowsOf('.traders'), ...rowsOf('.deals')]).toEqual([
    ['Trader', 'Sold', 'Bought', 'Net'],
    ['X 4', '20.0M / 50.0M', '+30.0M'],
    ['Date', 'Stock', 'Buy', 'Sell', 'Net'],
    ['03-03', 'Lanchuan Spirits', '50.0M', '20.0M', '+30.0M'],
  ])
})

function seat(exalter: string, buy: number, sell: number) {
  const subject = { entityType: 'branch', entityId: exalter, displayName: exalter, rawName: exalter }
  return { exalter, subject, buy, sell, netBuy: buy - sell }
}

test('a listing tells its day, and opened what each seat has done', async () => {
  const entry = {
    list: {
      tradeDate: DAY,
      tsCode: '600519.SH',
      name: 'Spirits',
      pctChange: -9.98,
      netAmount: 30e6,
      amount: 400e6,
      reason: '',
    },
    insts: [seat('North Street', 60e6, 10e6), seat('South Street', 0, 20e6)],
  } as unknown as DailyEntryView
  const choices = { isWatchlist: false, isAskBusy: false, isDetailLoading: false, isExpanded: true }
  const acts = { onSelectStock: ignore, onAskStock: ignore, onToggleExpand: ignore, onOpenSeat: ignore }
  await render(<DailyEntryCard entry={entry} {...choices} {...acts} />)
  const signed = document.querySelectorAll<HTMLElement>('.listing > [data-sign]')
  expect(Array.from(signed, ({ dataset, textContent }) => [dataset['sign'], textContent])).toEqual([
    ['-1', '−9.98%'],
    ['1', '+30.0M'],
  ])
  expect(rowsOf('.seat-table').map((cells) => cells.slice(1))).toEqual([
    ['Buy', 'Sell', 'Net buy', 'Share'],
    ['60.0M', '10.0M', '+50.0M', '12.5%'],
    ['0', '20.0M', '−20.0M', '5.0%'],
  ])
})

test('each head of the table sorts by its own figure, a second press turns the order, and a filter outlasts both', async () => {
  const heads = ['Change', 'Turnover', 'Net buy', 'Institutions', 'Top buyer']
  // Each stock leads in one figure, and bears the name of its head. The last one has sold.
  const entries = heads.map((name, place) => {
    const [pctChange, turnoverRate, netBuy, institutionNetBuy, topBuy] = heads.map((_, index) =>
      index === place ? 90 : 10 + place,
    )
    return {
      entryId: name,
      asOf: DAY,
      subject: { subjectId: name, symbol: `90000${place}.SH`, displayName: name },
      metrics: { pctChange, turnoverRate, netBuy: place === 4 ? -netBuy! : netBuy, institutionNetBuy, amount: 100 },
      buySeats: [seat('North Street', topBuy!, 0)],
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
  const state = buildDailyViewModel({ ...rest, effectiveAsOf: DAY, entries }, NO_LIMIT_POOL, t)
  const choices = { expandedEntryId: null, isDetailLoading: false, selectedDate: undefined }
  const acts = { onSelectDate: ignore, onOpenSeat: ignore, onToggleEntry: ignore, onRefresh: ignore }
  await render(<DragonDailyView state={state} {...choices} {...acts} onLoadSeats={async () => []} />)
  const names = () => Array.from(document.querySelectorAll('.listing__name'), ({ textContent }) => textContent)

  await page.getByRole('button', { name: 'Show as a table' }).click()
  for (const head of heads) {
    await page.getByRole('columnheader', { name: head, exact: true }).getByRole('button').click()
    await expect.poll(() => names()[0]).toBe(head)
  }
  useAppStore.setState({ watchlist: [listedShareOf('900002.SH')] })
  await page.getByRole('combobox', { name: 'Filter' }).selectOptions('Watchlist 1')
  await expect.poll(names).toEqual(['Net buy'])
  await page.getByRole('combobox', { name: 'Filter' }).selectOptions('Net bought 4')
  await page.getByRole('columnheader', { name: 'Change', exact: true }).getByRole('button').click()
  await expect.poll(names).toEqual(['Change', 'Institutions', 'Net buy', 'Turnover'])
  await page.getByRole('columnheader', { name: 'Change', exact: true }).getByRole('button').click()
  await expect.poll(names).toEqual(['Turnover', 'Net buy', 'Institutions', 'Change'])
})

test('each figure of a branch stands behind its own name', async () => {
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
  await render(<BranchDetailView state={state} windowSelect={null} onBack={ignore} onRetry={ignore} />)
  const textsIn = (selector: string) =>
    Array.from(document.querySelectorAll(selector), ({ textContent }) => textContent)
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
})
