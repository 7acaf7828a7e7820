import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { CommissionType, DefaultQtyType } from '#packages/core/scripts/PineScriptResult.ts'

/** What the host sets for a strategy run. Each field that is given overrides the script's declaration. */
export interface StrategyRunConfig {
  initialCapital?: number
  /** A fraction of the traded value for the type "percent", otherwise an amount. */
  commission?: number
  commissionType?: CommissionType
  /** The slippage in ticks. */
  slippage?: number
  pyramiding?: number
  processOrdersOnClose?: boolean
  calcOnEveryTick?: boolean
  calcOnOrderFills?: boolean
  allowedEntryDirection?: 'both' | 'long_only' | 'short_only'
  liquidateAtEnd?: boolean
  defaultQty?: number
  defaultQtyType?: DefaultQtyType
  /** A fraction of the equity: 0.1 is 10 %. It wins over `defaultQty` and `defaultQtyType`. */
  positionSizePct?: number
  lotSize?: number
  pointValue?: number
  /** The instrument has a contract multiplier that the host doesn't know. The report passes this on. */
  pointValueMissing?: boolean
  minQty?: number
  qtyStep?: number
  marketSimMode?: 'off' | 'ashare'
  symbolCode?: string
  tickSize?: number
  /** Milliseconds. Earlier bars only warm the script up. */
  tradeStartTime?: number
}

/** Gives the bar magnifier the bars of a lower timeframe. */
export interface ReplayProvider {
  /** The bars that make up one bar of the chart, oldest first. */
  getSubBars(barIndex: number): BarColumns | undefined
}
