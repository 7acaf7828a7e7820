import type { TradeDirection } from '#packages/core/scripts/PineStrategyCommand.ts'
import type { ClosedTrade } from '#packages/core/scripts/StrategyExecutionReport.ts'
import type { FillTiming } from './orders/pricePath.ts'

/** The figures of the account that a script reads as `strategy.<name>`. */
export const ACCOUNT_FIGURES = [
  'position_size',
  'position_avg_price',
  'equity',
  'netprofit',
  'openprofit',
  'closedtrades',
  'initial_capital',
  'grossprofit',
  'grossloss',
  'wintrades',
  'losstrades',
  'max_drawdown',
] as const

type AccountFigure = (typeof ACCOUNT_FIGURES)[number]

/** One entry fill, as far as it is still open. */
export interface OpenTrade {
  /** Counts the entry fills of the run. */
  serial: number
  entryId: string
  entryBar: number
  entryTime: number
  entryPrice: number
  entryTiming: FillTiming
  direction: TradeDirection
  filledQty: number
  /** What is left of `filledQty`, and of the fill's fee. */
  qty: number
  commission: number
  /** The extremes of the price since the fill. */
  highestPrice: number
  lowestPrice: number
}

/** The account of a strategy run. The ledger writes it, and the script and the broker read it. */
export interface StrategyRuntime extends Record<AccountFigure, number> {
  cash: number
  /** The value of one price unit of one contract. */
  pointValue: number
  tickSize: number
  /** The price at which `equity` and `openprofit` were worked out. */
  _markPrice: number
  /** The fill that opened the position; 0 while flat. */
  _openEntryPrice: number
  _openEntryBar: number
  /** The open trades, oldest first. */
  _openTradesList: OpenTrade[]
  _closedTradesList: ClosedTrade[]
}

export function createStrategyRuntime(initialCapital: number, pointValue: number, tickSize: number): StrategyRuntime {
  return {
    position_size: 0,
    position_avg_price: 0,
    equity: initialCapital,
    netprofit: 0,
    openprofit: 0,
    closedtrades: 0,
    initial_capital: initialCapital,
    grossprofit: 0,
    grossloss: 0,
    wintrades: 0,
    losstrades: 0,
    max_drawdown: 0,
    cash: initialCapital,
    pointValue,
    tickSize,
    _markPrice: NaN,
    _openEntryPrice: 0,
    _openEntryBar: 0,
    _openTradesList: [],
    _closedTradesList: [],
  }
}
