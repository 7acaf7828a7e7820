/*
 * Builds ledger entries and holdings for tests from short texts and defaults, with `more`
 * overriding any field at the end.
 */
import type { Holding, LedgerTrade } from './Holding.ts'

/**
 * Ends up in ids like "t-3-x", where `createdAtOf` reads 3 as the creation time, so entries that
 * tie otherwise take effect in the order they were built.
 */
let created = 0

/** An entry written as "buy 100 @10 -5 2026-03-02 09:30": kind or side, quantity, price, fees, date and time. */
export function entry(text: string, more: Partial<LedgerTrade> = {}): LedgerTrade {
  const [word = '', ...parts] = text.split(' ')
  const find = (pattern: RegExp) => pattern.exec(` ${parts.join(' ')} `)?.[1]
  const date = find(/ (\d{4}-\d\d-\d\d) /) ?? '2026-03-02'
  const amount = Number(find(/ ([\d.]+) /) ?? 0)
  const isDividend = word === 'dividend'
  return {
    id: `t-${++created}-x`,
    kind:
      word === 'buy' || word === 'sell'
        ? 'trade'
        : word === 'less' || word === 'more'
          ? 'adjustment'
          : (word as 'opening'),
    side: word === 'sell' || word === 'less' ? 'sell' : 'buy',
    date,
    ...(find(/ (\d\d:\d\d) /) && { time: find(/ (\d\d:\d\d) /) }),
    price: Number(find(/ @([\d.]+) /) ?? 0),
    quantity: isDividend ? 0 : amount,
    fees: Number(find(/ -([\d.]+) /) ?? 0),
    ...(isDividend && { cashAmount: amount }),
    ...more,
  }
}

export function holdingOf(trades: readonly LedgerTrade[], more: Partial<Holding> = {}): Holding {
  return {
    id: `h-${++created}-abcde`,
    symbol: '600519.SH',
    name: 'Kweichow',
    market: 'SH',
    type: 'stock',
    currency: 'CNY',
    trades,
    quantity: 0,
    avgCost: 0,
    buyDate: null,
    status: 'active',
    thesis: '',
    createdAt: 1,
    updatedAt: 1,
    ...more,
  }
}
