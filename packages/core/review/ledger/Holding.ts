import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { MARKET_CURRENCIES } from '#packages/core/markets/marketCurrencies.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { marketTimeZoneForMarket } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'

export const TRADE_KINDS = ['trade', 'opening', 'dividend', 'adjustment'] as const
export type TradeKind = (typeof TRADE_KINDS)[number]
export type TradeSide = 'buy' | 'sell'

/**
 * One entry of a holding's ledger. A "trade" buys or sells. An "opening" states what was held when the ledger began, at
 * a unit cost with all fees, and moves no cash. A "dividend" is cash received. An "adjustment" changes the number of
 * units and neither cash nor cost, as a split does.
 */
export interface LedgerTrade {
  /** Unique within the holding: "t-<milliseconds of its creation>-<…>". */
  id: string
  /** A trade when absent. */
  kind?: TradeKind
  side: TradeSide
  /** "YYYY-MM-DD" */
  date: string
  /** "HH:MM" or "HH:MM:SS" */
  time?: string
  price: number
  quantity: number
  fees?: number
  /** What a dividend paid, before its fees. */
  cashAmount?: number
  note?: string
  /** The text that a book snapshot has put into the note. A note that says anything else is the user's own. */
  bookNote?: string
}

/** What a broker's book said about one holding on one day. */
export interface BookSnapshot {
  date: string
  source: 'screenshot' | 'manual'
  quantity: number
  avgCost: number
  /** What the ledger held just before. */
  previousQuantity: number
  previousAvgCost: number
  /** In milliseconds. */
  recordedAt: number
}

export type HoldingStatus = 'active' | 'closed' | 'hidden'

/** One instrument that the user holds or has held. Quantity, cost and start follow from its trades. */
export interface Holding {
  id: string
  symbol: string
  name: string
  market: string
  type?: string
  currency?: string
  instrumentId?: string
  displaySymbol?: string
  catalogSource?: string
  accountName?: string
  trades: readonly LedgerTrade[]
  bookSnapshots?: readonly BookSnapshot[]
  quantity: number
  avgCost: number
  buyDate: string | null
  /** Only the user hides a holding and shows it again. */
  status: HoldingStatus
  thesis: string
  stopLoss?: number
  targetPrice?: number
  createdAt: number
  updatedAt: number
  /** Grows with each edit. */
  revision?: number
  /** Identifies the latest edit. */
  mutationId?: string
  /** When it was deleted, in milliseconds. A deleted holding can be restored. */
  deletedAt?: number | null
  /** These three come from the review of the shown date. They are never stored with the holding. */
  decision?: string
  reviewConclusion?: string
  thesisValid?: unknown
}

/** The one currency of deposits, withdrawals and the cash balance. */
export const CAPITAL_CURRENCY = byEdition({ cn: 'CNY', global: 'USD' })

export function defaultCurrencyOf(market: string): string {
  const code = normalizeMarketCode(market)
  return code ? MARKET_CURRENCIES[code] : CAPITAL_CURRENCY
}

export function holdingCurrency({ market, currency }: { market: string; currency?: string }): string {
  return upperText(currency) || defaultCurrencyOf(market)
}

/** The "YYYY-MM-DD" of an instant on the clock of a market such as "SH". */
export function marketDateOf(timeMs: number, market: string): string {
  return dateKeyOfDay(zonedDay(timeMs, marketTimeZoneForMarket(market)))
}

export function tradeKindOf({ kind }: Pick<LedgerTrade, 'kind'>): TradeKind {
  return kind ?? 'trade'
}

/** The key of an entry's name, such as "Buy". */
export function tradeLabelKey(trade: Pick<LedgerTrade, 'kind' | 'side'>): string {
  const { buy, sell } = TRADE_LABEL_KEYS[tradeKindOf(trade)]
  return trade.side === 'sell' ? sell : buy
}

const TRADE_LABEL_KEYS: Record<TradeKind, Record<TradeSide, string>> = {
  trade: { buy: 'reviewFlow.common.buy', sell: 'reviewFlow.common.sell' },
  opening: { buy: 'reviewFlow.tradeForm.kind.opening', sell: 'reviewFlow.tradeForm.kind.opening' },
  dividend: { buy: 'reviewFlow.common.cashDividend', sell: 'reviewFlow.common.cashDividend' },
  adjustment: { buy: 'reviewFlow.tradeForm.side.increase', sell: 'reviewFlow.tradeForm.side.decrease' },
}

/** A holding from before there were ledgers has only a position, which becomes its opening entry. */
export function ledgerTradesOf(holding: Partial<Holding>): readonly LedgerTrade[] {
  if (Array.isArray(holding.trades)) return holding.trades
  const { id = '', quantity = 0, avgCost = 0, buyDate, createdAt = 0, market = '' } = holding
  if (!(quantity > 0 && avgCost > 0)) return NO_TRADES
  const date = buyDate || marketDateOf(createdAt, market)
  return [{ id: `opening-${id}`, kind: 'opening', side: 'buy', date, price: avgCost, quantity, fees: 0 }]
}

const NO_TRADES: readonly LedgerTrade[] = []
