/*
 * Shapes the board's state on known traders into plain rows for a view. The traders of the day and
 * the deals of the chosen one arrive as the same kind of item, so `amountsOf` reads the money
 * figures for both. The two readings keep their own loading and error fields, so one can fail
 * while the other still shows.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { readDragonMetric } from '#market-data/reference/dragon-tiger/dragonClient.ts'
import type { DragonItem } from '#packages/core/wire/dragonTiger.ts'
import { partialReasonOf } from './dailyEntries.ts'
import type { DragonBoardState } from './useDragonBoard.ts'

export interface HotMoneyTrader {
  hmName: string
  stockCount: number
  buyAmount: number
  sellAmount: number
  netAmount: number
}

export interface HotMoneyDeal {
  /** YYYY-MM-DD. */
  tradeDate: string
  /**
   * Empty when the item names no symbol.
   */
  tsCode: string
  tsName: string
  buyAmount: number
  sellAmount: number
  netAmount: number
}

export type HotMoneyViewModel = ReturnType<typeof buildHotMoneyViewModel>

/** The traders who are known by name, on the lists of a day, and what the chosen one has traded. */
export function buildHotMoneyViewModel({ deals, selected, ...list }: DragonBoardState['hmRadar'], t: Translate) {
  // The traders are sorted by net amount, largest first, on the new array that `map` returns, so
  // the board's state keeps its order. The deals stay in the order in which they came.
  return {
    tradeDate: list.effectiveAsOf ?? '',
    loading: list.loading,
    error: list.error,
    partialReason: partialReasonOf(list.quality, t),
    traders: list.traders
      .map((item): HotMoneyTrader => ({
        hmName: item.subject.displayName,
        stockCount: readDragonMetric(item, 'stockCount') ?? 0,
        ...amountsOf(item),
      }))
      .sort((a, b) => b.netAmount - a.netAmount),
    selectedTrader: selected?.displayName ?? null,
    selectedTraderDetails: deals.items.map((item): HotMoneyDeal => ({
      tradeDate: item.asOf || deals.effectiveAsOf || '',
      tsCode: item.subject.symbol ?? '',
      tsName: item.subject.displayName,
      ...amountsOf(item),
    })),
    detailLoading: deals.loading,
    detailError: deals.error,
  }
}

/** Histories call the same figures totals. */
function amountsOf(item: DragonItem): Pick<HotMoneyTrader, 'buyAmount' | 'sellAmount' | 'netAmount'> {
  // The total wins where both names are present. Since `??` passes over missing values alone, a
  // total of 0 stands and doesn't fall through to the other name.
  const read = (total: string, amount: string) => readDragonMetric(item, total) ?? readDragonMetric(item, amount) ?? 0
  return {
    buyAmount: read('totalBuy', 'buyAmount'),
    sellAmount: read('totalSell', 'sellAmount'),
    netAmount: read('totalNet', 'netAmount'),
  }
}
