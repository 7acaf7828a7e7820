import { beforeEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import type { DailyEntryView } from './dailyEntries.ts'
import type { HotMoneyViewModel } from './hotMoney.ts'
import { HotMoneyRadarView } from './HotMoneyRadarView.tsx'
import { DailyEntryCard } from './ListingCard.tsx'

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

test('a listing tells its day, and opened what each seat has done', async () => {
  const seat = (exalter: string, buy: number, sell: number) => {
    const subject = { entityType: 'branch', entityId: exalter, displayName: exalter, rawName: exalter }
    return { exalter, subject, buy, sell, netBuy: buy - sell }
  }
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
