/*
 * Decides which provider serves an instrument by going through the clues in a record from
 * strongest to weakest. An unsupported mark ends the search, then come the first provider binding,
 * a crypto venue in the identifier or symbol, the named sources and the spelling. A record that
 * names no source falls back on tables keyed by suffix and market. The order of the checks is the
 * rule itself, so moving one changes the answers.
 */
import type { ProviderBinding } from '#packages/core/instruments/StockInfo.ts'
import { EDITION_COUNTRY_STOCK_MARKETS } from '#packages/core/markets/edition.ts'
import { COUNTRY_MARKETS } from '#packages/core/markets/marketCode.ts'
import { invertGroups } from '#packages/core/records/invertGroups.ts'
import { lowerText, upperText } from '#packages/core/records/trimmedText.ts'

export interface SourcedSymbol {
  /** A `StockInfo` has `code` in its place. */
  symbol?: string | undefined
  code?: string | undefined
  market?: string | undefined
  type?: string | undefined
  instrumentId?: string | undefined
  availabilityStatus?: string | undefined
  quoteSource?: string | undefined
  klineSource?: string | undefined
  catalogSource?: string | undefined
  providerBindings?: readonly ProviderBinding[] | undefined
}

const CRYPTO_VENUES = ['binance', 'okx']
const VENUE_IN_ID = /\.(binance|okx)\./i
/**
 * Can do without a case flag, since the symbol is put into upper case before it is tested.
 */
const VENUE_IN_SYMBOL = /^(BINANCE|OKX):/
const INFOWAY_TYPES = ['crypto', 'cryptocurrency', 'forex']

/** Hyperliquid's perpetuals are written BTC-PERP, or with the prefix of their builder, as in XYZ:GOLD. */
const HYPERLIQUID_SYMBOL = /^(?:XYZ|HL):|-PERP$/

const offered = (markets: string) => [...markets.split(' '), ...EDITION_COUNTRY_STOCK_MARKETS]

const SOURCE_BY_SUFFIX = invertGroups({
  unsupported: [...COUNTRY_MARKETS, 'SG', 'SI'],
  // A later row wins, so Korea and the edition's own countries are served.
  infoway: offered('HK US KR KQ'),
  tushare: 'SH SZ BJ CSI SHF DCE ZCE CFX INE GFEX'.split(' '),
})
const SOURCE_BY_MARKET = invertGroups({
  infoway: offered('HK HKEX SEHK KR KQ US NASDAQ NYSE AMEX FX FOREX FXCM COMMODITY COMMODITIES CRYPTO CRYPTOCURRENCY'),
  tushare: 'CN SH SZ BJ CSI SSE SZSE BSE FUT FUTURES SHFE DCE CZCE ZCE CFFEX INE GFEX SGE'.split(' '),
})

/** Returns the provider that serves an instrument, or "unsupported". What the record names goes before its spelling. */
export function resolveMarketDataSource(record: SourcedSymbol): string {
  if (lowerText(record.availabilityStatus) === 'unsupported') return 'unsupported'
  const symbol = upperText(record.symbol ?? record.code)
  const isHyperliquid = HYPERLIQUID_SYMBOL.test(symbol)

  const bound = lowerText(record.providerBindings?.[0]?.source)
  // Only the first binding counts. Binance and OKX are accepted with any spelling; otherwise a
  // Hyperliquid spelling and a Hyperliquid binding must occur together, so AAPL bound to
  // hyperliquid gives "unsupported".
  if (bound) return CRYPTO_VENUES.includes(bound) || isHyperliquid === (bound === 'hyperliquid') ? bound : 'unsupported'

  // `||` also passes over empty strings, so a blank quote source gives way to the next one.
  const named = lowerText(record.quoteSource || record.klineSource || record.catalogSource)
  const venue = VENUE_IN_ID.exec(record.instrumentId ?? '') ?? VENUE_IN_SYMBOL.exec(symbol)
  // A venue that is written out beats the named source: binance:BTCUSDT with the quote source
  // infoway goes to binance.
  if (venue) return lowerText(venue[1])
  if (CRYPTO_VENUES.includes(named)) return named
  if (isHyperliquid) return 'hyperliquid'
  // The name hyperliquid on a symbol not spelled that way is not believed. A pair with a slash
  // then still goes to infoway, and anything else ends as unsupported.
  if (named && named !== 'hyperliquid') return named
  if (symbol.includes('/')) return 'infoway'
  return named ? 'unsupported' : sourceOfListing(symbol, record)
}

export function hasInfowayBinding(record: Pick<SourcedSymbol, 'providerBindings'> | null | undefined): boolean {
  // Looks through all the bindings, unlike the resolver, which reads the first. A missing record
  // or list gives false.
  return record?.providerBindings?.some(({ source }) => lowerText(source) === 'infoway') ?? false
}

function sourceOfListing(symbol: string, { type, market }: SourcedSymbol): string {
  // 600519.SH yields SH and so tushare. A suffix in the table settles the matter, even as
  // "unsupported", before type and market are read.
  const bySuffix = SOURCE_BY_SUFFIX.get(/\.(\w+)$/.exec(symbol)?.[1] ?? '')
  if (bySuffix) return bySuffix
  if (INFOWAY_TYPES.includes(lowerText(type))) return 'infoway'
  return SOURCE_BY_MARKET.get(upperText(market)) ?? 'unsupported'
}
