// The payloads of market events, checked and turned into the records that listeners get. A payload that cannot be
// used gives nothing. Bars, trades and order flow may also arrive in their finished form, and then pass unchanged.
import type { CandleFactState } from '#packages/core/bars/Candle.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { Quote, QuoteQuality } from '#packages/core/quotes/Quote.ts'
import { changeBasisPrice } from '#packages/core/quotes/quoteChange.ts'
import { fieldsOf, isJsonObject, isOneOf, listOf, scalarText } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { BAR_STATES, QUALITIES } from '#packages/core/wire/bars.ts'
import { ContractError, isWhole } from '#packages/core/wire/contract.ts'
import { parseStreamQuotePayload } from '#packages/core/wire/parseQuotes.ts'
import type { QuoteV3 } from '#packages/core/wire/quotes.ts'

/**
 * Qualities map to themselves as well, so a field may hold either a state or a finished quality.
 */
const QUALITY_OF_STATE = new Map<unknown, QuoteQuality>([
  ['ready', 'complete'],
  ['stale_visible', 'stale'],
  ['unavailable', 'rejected'],
  ...QUALITIES.map((quality) => [quality, quality] as const),
])

/**
 * A bar that has passed isUsableBar. Optional figures are left out when they are unknown, not set
 * to null.
 */
export interface StreamBar {
  instrumentId: string
  interval: string
  start: number
  end: number
  open: number
  high: number
  low: number
  close: number
  volume: number
  turnover: number
  openInterest?: number
  settle?: number
  previousClose?: number
  previousSettlement?: number
  state: CandleFactState
  revision: number
  origin: string
  quality?: string
}

/** The figures are decimal texts. */
export interface RealtimeTick {
  instrumentId: string
  code: string
  seq: string
  tick_time: string
  price: string
  volume: string
  turnover: string
  trade_direction: unknown
  tradeType?: number
}

export interface StreamTrade {
  instrumentId: string
  provider: 'data'
  eventId: string
  providerSequence: number | string
  eventTime: number
  receivedTime: number
  price: number
  volume: number
  turnover: number
  aggressorSide: unknown
  tradeType?: number
  replay: boolean
  quality: QuoteQuality
}

export interface RealtimeDepthBook {
  instrumentId: string
  code: string
  seq: string
  tick_time: string
  bids: DepthLevel[]
  asks: DepthLevel[]
  revision: number
  quality: QuoteQuality
}

interface DepthLevel {
  price: string
  volume: string
}

/**
 * A state that is missing or not in the table gives 'unspecified', so callers need no check of
 * their own.
 */
export function qualityOfState(state: unknown): QuoteQuality {
  return QUALITY_OF_STATE.get(state) ?? 'unspecified'
}

/**
 * Only a breach of the wire contract turns into undefined. Other errors go on to the caller, so a
 * programming mistake is not taken for a bad payload.
 */
export function toQuoteSnapshot(payload: unknown): QuoteV3 | undefined {
  try {
    return parseStreamQuotePayload(payload)
  } catch (error) {
    if (error instanceof ContractError) return undefined
    throw error
  }
}

/** The two prices that a change may be measured against. */
export function changeBasesOf(item: QuoteV3): Pick<Quote, 'preClose' | 'previousSettlement'> {
  // A previous close of 0 means none and becomes null, and a settlement price has to be above 0 to
  // count.
  const { previousClose, previousSettlement } = item
  return {
    preClose: previousClose || null,
    previousSettlement: previousSettlement && previousSettlement > 0 ? previousSettlement : null,
  }
}

/**
 * Gives nothing for an unavailable quote or one without a last price. The router has stored the
 * item before it calls this, so the item's previous close can still serve quotes derived from
 * bars.
 */
export function toStreamQuote(item: QuoteV3, symbol = item.instrumentId): Quote | undefined {
  const { instrumentId, state, last } = item
  if (state === 'unavailable' || last === null) return undefined
  const { preClose, previousSettlement } = changeBasesOf(item)
  // Change and percentage share this basis: a last price of 102 over a basis of 100 gives 2 and 2
  // percent. Without a basis both are null, not 0.
  const basis = changeBasisPrice(item, preClose, previousSettlement)
  return {
    instrumentId,
    symbol,
    state,
    reason: '',
    retryAfterMs: 0,
    price: last,
    open: item.open,
    high: item.high,
    low: item.low,
    preClose,
    previousSettlement,
    change: basis === null ? null : last - basis,
    changePercent: basis === null ? null : ((last - basis) / basis) * 100,
    volume: item.volume,
    turnover: item.turnover,
    bid: null,
    ask: null,
    timestamp: item.asOfMs,
    receivedAt: Date.now(),
    revision: item.revision,
    quality: qualityOfState(state),
    transport: 'stream',
  }
}

/**
 * Reads a bar whose figures are nested in `fact`, or one in finished form, which is returned as
 * the same object once it passes the check.
 */
export function toStreamBar(payload: unknown): StreamBar | undefined {
  if (!isJsonObject(payload)) return undefined
  const { fact } = payload
  if (!isJsonObject(fact)) return isUsableBar(payload) ? payload : undefined
  const { volume, turnover, openInterest, settle, previousClose, previousSettlement, revision, quality } = fact
  // Missing volume and turnover become 0, and an unusable revision does too. Prices, times and
  // state are copied raw, because a bar without them must fail the check below instead of being
  // filled in. Spreading `false` adds no key, which is how the optional figures stay absent.
  const bar = {
    instrumentId: trimmedText(payload['instrumentId']),
    interval: trimmedText(payload['interval']),
    start: fact['bucketStartMs'],
    end: fact['bucketEndMs'],
    open: fact['open'],
    high: fact['high'],
    low: fact['low'],
    close: fact['close'],
    volume: isFiniteNumber(volume) ? volume : 0,
    turnover: isFiniteNumber(turnover) ? turnover : 0,
    ...(isFiniteNumber(openInterest) && { openInterest }),
    ...(isFiniteNumber(settle) && { settle }),
    ...(isFiniteNumber(previousClose) && { previousClose }),
    ...(isFiniteNumber(previousSettlement) && { previousSettlement }),
    state: fact['finality'],
    revision: isWhole(revision) ? revision : 0,
    origin: trimmedText(fact['source']),
    ...(typeof quality === 'string' && { quality }),
  }
  // The types are settled only here, since the raw fields are still unknown until this check
  // narrows them.
  return isUsableBar(bar) ? bar : undefined
}

/**
 * Without `data` the payload counts as finished and passes on with only its instrumentId checked.
 * With `data`, the outer instrumentId and the quality derived from the outer state replace
 * whatever the inner record holds.
 */
export function toStreamTrade(payload: unknown): StreamTrade | undefined {
  const { instrumentId, state, data } = fieldsOf(payload)
  if (typeof instrumentId !== 'string') return undefined
  if (data === undefined) return payload as StreamTrade
  if (!isJsonObject(data)) return undefined
  // tradeType is taken out first, so that one which is not an integer disappears instead of coming
  // back through the spread.
  const { tradeType, ...trade } = data as unknown as StreamTrade
  const quality = qualityOfState(state)
  return { ...trade, instrumentId, provider: 'data', ...(Number.isInteger(tradeType) && { tradeType }), quality }
}

/**
 * Turns the numbers of a trade into texts. A figure that has no text form becomes an empty string,
 * so the tick is still delivered.
 */
export function toRealtimeTick(trade: StreamTrade, code: string): RealtimeTick {
  const { instrumentId, tradeType } = trade
  return {
    instrumentId,
    code,
    seq: figureText(trade.providerSequence),
    tick_time: figureText(trade.eventTime),
    price: figureText(trade.price),
    volume: figureText(trade.volume),
    turnover: figureText(trade.turnover),
    trade_direction: trade.aggressorSide,
    ...(Number.isInteger(tradeType) && { tradeType }),
  }
}

/** The book stands in the payload's `data`, or in the payload itself. */
export function toRealtimeDepthBook(
  payload: unknown,
  codeOf: (instrumentId: string) => string,
): RealtimeDepthBook | undefined {
  // Since `data` falls back to the payload, one set of reads serves both forms. The quality comes
  // from `state`, and from `quality` only when there is no state.
  const { instrumentId, revision, state, quality, data = payload } = fieldsOf(payload)
  if (typeof instrumentId !== 'string' || !isJsonObject(data)) return undefined
  return {
    instrumentId,
    code: codeOf(instrumentId),
    seq: figureText(data['providerSequence']),
    tick_time: figureText(data['eventTime']),
    bids: toDepthLevels(data['bids']),
    asks: toDepthLevels(data['asks']),
    revision: isWhole(revision) ? revision : 0,
    quality: qualityOfState(state ?? quality),
  }
}

/**
 * The one gate for both bar forms. The start is tested before the end because the end's lower
 * bound is computed from it: a bar starting at 60000 may end at 60001 at the earliest. Volume and
 * turnover are not tested here.
 */
function isUsableBar(bar: object): bar is StreamBar {
  const { instrumentId, interval, start, end, open, high, low, close, state, origin } = fieldsOf(bar)
  return (
    [instrumentId, interval, origin].every(trimmedText) &&
    isWhole(start, 1) &&
    isWhole(end, start + 1) &&
    [open, high, low, close].every(isFiniteNumber) &&
    isOneOf(state, BAR_STATES)
  )
}

/**
 * A level needs both a numeric price and a numeric volume, otherwise it is left out. A volume of 0
 * is a number and stays, and the levels keep the order in which they came.
 */
function toDepthLevels(levels: unknown): DepthLevel[] {
  return listOf(levels)
    .map(fieldsOf)
    .filter(({ price, volume }) => isFiniteNumber(price) && isFiniteNumber(volume))
    .map(({ price, volume }) => ({ price: figureText(price), volume: figureText(volume) }))
}

/**
 * The empty string keeps the text fields of ticks and books free of undefined.
 */
function figureText(figure: unknown): string {
  return scalarText(figure) ?? ''
}
