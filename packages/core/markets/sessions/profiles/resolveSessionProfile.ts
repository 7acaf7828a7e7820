import { CRYPTO_BASE_SYMBOLS } from '#packages/core/markets/codes/cryptoSymbols.ts'
import { normalizeAssetType } from '#packages/core/markets/codes/normalizeAssetType.ts'
import { isFuturesMarketCode, normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { beforeFirstDot } from '#packages/core/markets/codes/splitSuffix.ts'
import { normalizeFuturesExchange } from '#packages/core/markets/futures/futuresExchanges.ts'
import { COUNTRY_MARKETS } from '#packages/core/markets/marketCode.ts'
import { getFuturesSessionInfo } from '#packages/core/markets/sessions/futures/getFuturesSessionInfo.ts'
import { suffixExchangeOf } from '#packages/core/markets/sessions/futures/mainlandFutures.ts'
import {
  profileOfCountry,
  type SessionInstrument,
  type SessionProfileId,
} from '#packages/core/markets/sessions/SessionProfile.ts'
import { invertGroups } from '#packages/core/records/invertGroups.ts'
import { lowerText, upperText } from '#packages/core/records/trimmedText.ts'
import { GROUP_BY_ROOT, isJoinedCurrencyPair, rootOf, US_SYMBOLS, type CommodityGroup } from './internationalSymbols.ts'

/** Trimmed; `kind` in lower case, the others in upper case. */
interface Facts {
  symbol: string
  market: string
  type: string
  category: string
  kind: string
}

/** The profiles that a catalogue may name. Mainland, Hong Kong and extended hours follow from market and type alone. */
const NAMEABLE_PROFILES: readonly SessionProfileId[] = [
  'us-stock-rth',
  ...COUNTRY_MARKETS.map(profileOfCountry),
  'forex-spot',
  'crypto-24x7',
  'intl-metals-spot',
  'intl-energy-spot',
  'cme-metals',
  'cme-energy',
  'cme-grains',
  'cme-index',
]

const PROFILE_BY_KIND = invertGroups<SessionProfileId>({
  'crypto-24x7': ['crypto', 'crypto-spot', 'usd-m-perp', 'index-perp', 'equity-perp', 'commodity-perp'],
  'forex-spot': ['forex'],
})

const PROFILE_BY_CHINA_MARKET = invertGroups<SessionProfileId>({
  'hk-stock': ['HK'],
  'cn-stock': ['SH', 'SZ', 'BJ', 'CSI'],
})

const PROFILE_BY_COUNTRY_MARKET = new Map<string, SessionProfileId>(
  COUNTRY_MARKETS.map((market) => [market, profileOfCountry(market)]),
)

/** In the order in which they claim an instrument whose root and category disagree. */
const COMMODITY_GROUPS: readonly {
  group: CommodityGroup
  categories: string[]
  futures: SessionProfileId
  spot?: SessionProfileId
}[] = [
  { group: 'metals', categories: ['METALS', 'BASE_METALS'], futures: 'cme-metals', spot: 'intl-metals-spot' },
  { group: 'energy', categories: ['ENERGY'], futures: 'cme-energy', spot: 'intl-energy-spot' },
  { group: 'grains', categories: ['GRAINS'], futures: 'cme-grains' },
  { group: 'index', categories: ['INDEX_FUTURES'], futures: 'cme-index' },
]

/** Only crypto venues use these endings, so they identify a coin that is missing from the list of known coins. */
const CRYPTO_ENDING = /(?:USD[TC]|-PERP)$/

const US_TYPES = new Set(['STOCK', 'ETF', 'INDEX'])
const NON_STOCK_TYPES = new Set(['futures', 'forex', 'crypto'])

/** `market` must be a market code: a spelling such as SSE is not recognised. */
export function resolveSessionProfile(instrument: SessionInstrument): SessionProfileId {
  const named = lowerText(instrument.sessionProfile)
  const facts = {
    symbol: upperText(instrument.symbol ?? instrument.code),
    market: upperText(instrument.market),
    type: upperText(instrument.type),
    category: upperText(instrument.category),
    kind: lowerText(instrument.kind),
  }
  return NAMEABLE_PROFILES.find((id) => id === named) ?? profileByKind(facts) ?? profileBySymbolAndMarket(facts)
}

function profileByKind(facts: Facts): SessionProfileId | undefined {
  switch (facts.kind) {
    case 'etf':
      return (normalizeMarketCode(facts.market, facts.symbol) ?? 'US') === 'US' ? 'us-stock-rth' : undefined
    case 'us-stock':
      return usProfile(facts)
    case 'otc-spot':
      return facts.category === 'ENERGY' ? 'intl-energy-spot' : 'intl-metals-spot'
    case 'cme-futures':
    case 'futures':
      return isFuturesMarketCode(facts.market) ? mainlandFuturesProfile(facts) : internationalFuturesProfile(facts)
    default:
      return PROFILE_BY_KIND.get(facts.kind)
  }
}

function profileBySymbolAndMarket(facts: Facts): SessionProfileId {
  const { market, type, category } = facts
  if (type === 'CRYPTO' || category === 'CRYPTO') return 'crypto-24x7'
  if (isFuturesMarketCode(market)) return mainlandFuturesProfile(facts)
  // A plain ticker gets no root, because tickers collide with coins and futures: in New York CVX and ES are shares.
  const root = isPlainTicker(facts) ? '' : rootOf(facts.symbol)
  if (CRYPTO_BASE_SYMBOLS.has(root)) return 'crypto-24x7'
  return (
    PROFILE_BY_CHINA_MARKET.get(market) ??
    commodityProfile(facts, root) ??
    (US_SYMBOLS.has(root) ? 'us-stock-rth' : undefined) ??
    pairProfile(facts) ??
    PROFILE_BY_COUNTRY_MARKET.get(market) ??
    fallbackProfile(facts)
  )
}

function isPlainTicker({ market, symbol, type }: Facts): boolean {
  const isStockMarket = market === 'US' || PROFILE_BY_CHINA_MARKET.has(market) || PROFILE_BY_COUNTRY_MARKET.has(market)
  return isStockMarket && !symbol.includes('/') && !NON_STOCK_TYPES.has(normalizeAssetType(type))
}

/** In market FX the symbol outweighs the type, which is "forex" or "stock" wherever the source gave none. */
function pairProfile({ symbol, market, type, category }: Facts): SessionProfileId | undefined {
  const code = beforeFirstDot(symbol)
  if (market === 'FX' && CRYPTO_ENDING.test(code)) return 'crypto-24x7'
  if (market === 'FX' && (category === 'FOREX' || isJoinedCurrencyPair(code))) return 'forex-spot'
  // Known coins and commodities have been ruled out by now, so any two three-letter codes will do.
  return type === 'FOREX' || /^[A-Z]{3}\/[A-Z]{3}$/.test(code) ? 'forex-spot' : undefined
}

function commodityProfile({ symbol, category }: Facts, root: string): SessionProfileId | undefined {
  const rootGroup = GROUP_BY_ROOT.get(root)
  const row = COMMODITY_GROUPS.find(({ group, categories }) => group === rootGroup || categories.includes(category))
  return row?.spot && row.group === rootGroup && symbol.includes('/') ? row.spot : row?.futures
}

function internationalFuturesProfile({ category }: Facts): SessionProfileId {
  if (category === 'COMMODITIES') return 'cme-grains'
  return COMMODITY_GROUPS.find(({ categories }) => categories.includes(category))?.futures ?? 'cme-metals'
}

function mainlandFuturesProfile({ symbol, market }: Facts): SessionProfileId {
  const exchange =
    getFuturesSessionInfo(symbol)?.exchange ?? (suffixExchangeOf(symbol) || normalizeFuturesExchange(market))
  if (exchange === 'CFX') return 'cn-futures-cffex'
  return exchange === 'SGE' ? 'cn-futures-sge' : 'cn-futures-commodity'
}

function usProfile({ type }: Facts): SessionProfileId {
  return type === 'US-STOCK-EXTENDED' ? 'us-stock-extended' : 'us-stock-rth'
}

function fallbackProfile(facts: Facts): SessionProfileId {
  if (facts.market === 'US' || US_TYPES.has(facts.type)) return usProfile(facts)
  // An unrecognised instrument of market FX gets forex hours, since none of them trades on Shanghai's hours.
  return facts.market === 'FX' ? 'forex-spot' : 'cn-stock'
}
