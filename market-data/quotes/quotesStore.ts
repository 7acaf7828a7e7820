// The newest quote of every instrument that the page has heard of. `live/realtimeDataManager.ts` stores those of the
// stream, and whoever polls stores what it has read. An older quote than the stored one is dropped, see `isNewerQuote`.
//
// The two maps of the store are changed in place, so that storing a quote costs the same among ten instruments and
// among a thousand. A selector must therefore return a quote, never a map. Screens use `useQuote` and `useQuotes`,
// which are woken only by the instruments that they show.
import { create } from 'zustand'
import { symbolCodeKey, type KeyedSymbol } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { normalizeInstrumentId } from '#packages/core/instruments/instrumentId.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isNewerQuote } from '#packages/core/quotes/isNewerQuote.ts'
import type { Quote, QuoteQuality } from '#packages/core/quotes/Quote.ts'
import { deriveQuoteChange, numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { eventBus } from '#services/events/pageEvents.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** Market data has reached the screen. The event is sticky. */
    'market:data-visible': { source: string; transport?: string; itemCount: number; receivedAt: number }
  }
}

const MAX_INSTRUMENTS = 1000

/** An instrument's record, or the text of its symbol. */
export type QuotedSymbol = KeyedSymbol | string | null | undefined

/** A quote as an HTTP read delivers it. Figures may come as texts. */
export type QuoteSnapshotItem = { instrumentId?: string; revision?: number; quality?: QuoteQuality } & {
  [Field in SnapshotFigure]?: unknown
}
type SnapshotFigure = 'price' | 'time' | 'preClose' | 'change' | 'changePercent' | OptionalFigure
type OptionalFigure = 'open' | 'high' | 'low' | 'previousSettlement' | 'volume' | 'turnover' | 'bid' | 'ask'

interface QuotesState {
  /** By "instrument:<id>", and also by symbol key while just one instrument has that symbol. */
  readonly quotesBySymbol: ReadonlyMap<string, Quote>
  /** The keys of the instruments that share a symbol key. */
  readonly quoteKeysByAlias: ReadonlyMap<string, readonly string[]>
  latestQuote: Quote | null
  /** 0 until a quote has been accepted. */
  lastUpdateTs: number
  ingestQuote: typeof ingestQuote
  getQuote: typeof getQuote
  clear: () => void
}

const quotes = new Map<string, Quote>()
const keysByAlias = new Map<string, string[]>()
/** One key for each stored instrument, without the aliases. */
const instrumentKeys = new Set<string>()
const listenersByKey = new Map<string, Set<() => void>>()

export const useQuotesStore = create<QuotesState>(() => ({
  quotesBySymbol: quotes,
  quoteKeysByAlias: keysByAlias,
  latestQuote: null,
  lastUpdateTs: 0,
  ingestQuote,
  getQuote,
  clear,
}))

onStartFresh(clear)

/** Stores the quote unless a newer one is there. A quote without a symbol or a finite price is ignored. */
export function ingestQuote(quote: Quote | null | undefined): void {
  if (quote) ingestQuotes([quote])
}

/** Stores many quotes in one update of the store. */
export function ingestQuotes(incoming: readonly Quote[]): void {
  const changedKeys: string[] = []
  let latestQuote: Quote | undefined
  for (const quote of incoming) latestQuote = store(quote, changedKeys) ?? latestQuote
  if (!latestQuote) return
  if (instrumentKeys.size > MAX_INSTRUMENTS) evictOldest(changedKeys)

  const isFirst = useQuotesStore.getState().lastUpdateTs === 0
  const now = Date.now()
  useQuotesStore.setState({ latestQuote, lastUpdateTs: now })
  wake(changedKeys)
  if (!isFirst) return
  const transport = latestQuote.transport ?? latestQuote.source
  eventBus.emit('market:data-visible', { source: 'quote', transport, itemCount: 1, receivedAt: now })
}

export function getQuote(symbol: string): Quote | null {
  return selectQuote(symbol)
}

export function selectQuote(symbol: QuotedSymbol, quotesBySymbol: ReadonlyMap<string, Quote> = quotes): Quote | null {
  return quotesBySymbol.get(quoteKeyOf(symbol)) ?? null
}

/** The key under which `quotesBySymbol` holds the symbol's quote. */
export function quoteKeyOf(symbol: QuotedSymbol): string {
  return (typeof symbol === 'object' && instrumentKeyOf(symbol?.instrumentId)) || symbolCodeKey(symbol)
}

/** Calls the listener after each change of the quote under one of the keys, which are those of `quoteKeyOf`. */
export function subscribeToQuotes(keys: readonly string[], listener: () => void): Release {
  for (const key of keys) listenersByKey.set(key, (listenersByKey.get(key) ?? new Set()).add(listener))
  return () => {
    for (const key of keys) {
      const listeners = listenersByKey.get(key)
      if (listeners?.delete(listener) && listeners.size === 0) listenersByKey.delete(key)
    }
  }
}

export function toSnapshotQuote(security: QuotedSymbol, item: QuoteSnapshotItem, source?: string): Quote {
  const instrumentId = item.instrumentId || (typeof security === 'object' ? security?.instrumentId : undefined)
  const symbol = symbolCodeKey(security)
  const price = numberOrNull(item.price) ?? NaN
  // Spreading the item and the result here took a fifth of the time of a whole watchlist refresh.
  const { preClose, change, changePercent } = deriveQuoteChange({
    instrumentId,
    symbol,
    price,
    preClose: item.preClose,
    previousSettlement: item.previousSettlement,
    change: item.change,
    changePercent: item.changePercent,
    quality: item.quality,
  })
  return {
    instrumentId,
    symbol,
    price,
    open: numberOrNull(item.open),
    high: numberOrNull(item.high),
    low: numberOrNull(item.low),
    previousSettlement: numberOrNull(item.previousSettlement),
    preClose,
    change,
    changePercent,
    volume: numberOrNull(item.volume),
    turnover: numberOrNull(item.turnover),
    bid: numberOrNull(item.bid),
    ask: numberOrNull(item.ask),
    source,
    transport: 'snapshot',
    revision: item.revision,
    quality: item.quality,
    receivedAt: Date.now(),
    timestamp: numberOrNull(item.time) ?? 0,
  }
}

/** Returns the quote that is stored afterwards, which may be a newer one than the item. */
export function ingestSnapshotQuote(security: QuotedSymbol, item: QuoteSnapshotItem, source?: string): Quote | null {
  ingestQuote(toSnapshotQuote(security, item, source))
  return selectQuote(security)
}

function clear(): void {
  const changedKeys = [...quotes.keys()]
  quotes.clear()
  keysByAlias.clear()
  instrumentKeys.clear()
  useQuotesStore.setState({ latestQuote: null, lastUpdateTs: 0 })
  wake(changedKeys)
}

/** Returns the quote as it was stored, or nothing when it was refused. */
function store(incoming: Quote, changedKeys: string[]): Quote | undefined {
  const symbol = typeof incoming.symbol === 'string' ? symbolCodeKey(incoming.symbol) : ''
  const price = numberOrNull(incoming.price)
  if (!symbol || price === null) return undefined
  const key = instrumentKeyOf(incoming.instrumentId) || symbol
  const receivedAt = Number.isFinite(incoming.receivedAt) ? incoming.receivedAt : Date.now()
  const stored = quotes.get(key)
  let quote: Quote = { ...incoming, symbol, price, receivedAt }
  if (stored && !isNewerQuote(stored, quote)) return undefined
  if (stored && quote.priceOnly) quote = withNewPrice(stored, quote)
  Object.assign(quote, deriveQuoteChange(quote))

  if (stored && stored.symbol !== symbol) remove(key, changedKeys)
  quotes.set(key, quote)
  instrumentKeys.add(key)
  changedKeys.push(key)
  if (key === symbol) keysByAlias.set(symbol, keysByAlias.get(symbol) ?? [key])
  else storeAlias(key, quote, changedKeys)
  return quote
}

/** A quote that was derived from a bar knows only the price, so the day's other figures stay. */
function withNewPrice(stored: Quote, { price, timestamp, receivedAt, preClose, previousSettlement }: Quote): Quote {
  return {
    ...stored,
    price,
    timestamp,
    receivedAt,
    preClose: stored.preClose ?? preClose,
    previousSettlement: stored.previousSettlement ?? previousSettlement,
    change: null,
    changePercent: null,
    priceOnly: true,
    fullQuoteTimestamp: stored.priceOnly ? stored.fullQuoteTimestamp : stored.timestamp,
  }
}

/** A symbol leads to the quote of its only instrument. Once several instruments share it, it leads to none. */
function storeAlias(key: string, quote: Quote, changedKeys: string[]): void {
  const { symbol } = quote
  let keys = keysByAlias.get(symbol) ?? []
  if (!keys.includes(key)) {
    // A quote that came without an identifier was of this instrument too, and gives up its place.
    keys = [...keys.filter((other) => other !== symbol), key]
    keysByAlias.set(symbol, keys)
  }
  instrumentKeys.delete(symbol)
  if (keys.length === 1) quotes.set(symbol, quote)
  else quotes.delete(symbol)
  changedKeys.push(symbol)
}

function evictOldest(changedKeys: string[]): void {
  const oldestFirst = [...instrumentKeys].sort((a, b) => quotes.get(a)!.receivedAt - quotes.get(b)!.receivedAt)
  for (const key of oldestFirst.slice(0, -MAX_INSTRUMENTS)) remove(key, changedKeys)
}

/** Removes an instrument together with its alias. */
function remove(key: string, changedKeys: string[]): void {
  const quote = quotes.get(key)!
  const others = (keysByAlias.get(quote.symbol) ?? []).filter((other) => other !== key)
  if (others.length > 0) keysByAlias.set(quote.symbol, others)
  else keysByAlias.delete(quote.symbol)
  if (quotes.get(quote.symbol) === quote) quotes.delete(quote.symbol)
  quotes.delete(key)
  instrumentKeys.delete(key)
  changedKeys.push(key, quote.symbol)
}

function wake(changedKeys: string[]): void {
  const listeners = new Set<() => void>()
  for (const key of changedKeys) listenersByKey.get(key)?.forEach((listener) => listeners.add(listener))
  for (const listener of listeners) listener()
}

function instrumentKeyOf(instrumentId: unknown): string {
  const id = normalizeInstrumentId(instrumentId)
  return id && `instrument:${id}`
}
