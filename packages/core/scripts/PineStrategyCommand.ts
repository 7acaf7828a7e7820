export type TradeDirection = 'long' | 'short'

/** A special id that stands for every entry, the whole position or every waiting order. */
export const ALL_ENTRIES = '__ALL__'

interface Command {
  barIndex: number
  callSite?: { line: number; column: number }
}

export interface PineOrderCommand extends Command {
  kind: 'entry' | 'order'
  id: string
  direction: TradeDirection
  qty?: number
  /** The order's limit price. */
  price?: number
  stop?: number
  ocaName?: string
  ocaType?: 'cancel' | 'reduce' | 'none'
}

export interface PineExitCommand extends Command {
  kind: 'exit'
  /** The exit's own id. Together with `fromId` it names a bracket. */
  id?: string
  fromId: string
  profit?: number
  loss?: number
  limitPrice?: number
  stopPrice?: number
  profitPct?: number
  lossPct?: number
  qty?: number
  qtyPercent?: number
  trailPoints?: number
  trailPrice?: number
  trailOffset?: number
}

export interface PineCloseCommand extends Command {
  kind: 'close'
  id: string
  immediately: boolean
}

interface PineCancelCommand extends Command {
  kind: 'cancel'
  id: string
}

/** What a strategy script asked for. Whether it was filled is the broker's affair. */
export type PineStrategyCommand = PineOrderCommand | PineExitCommand | PineCloseCommand | PineCancelCommand
