// Classifies an instrument for the views that show an order book.
import {
  hasInfowayBinding,
  resolveMarketDataSource,
  type SourcedSymbol,
} from '#market-data/instruments/sources/resolveMarketDataSource.ts'
import { isCnIndexInstrument } from '#packages/core/markets/codes/mainlandInstruments.ts'
import { lowerText, upperText } from '#packages/core/records/trimmedText.ts'
import type { ChannelCapability } from '#packages/core/wire/catalogue.ts'

type Classified = SourcedSymbol & { kind?: string | undefined }
type Facts = ReturnType<typeof factsOf>

type OrderBookSupport = 'unsupported' | 'snapshot' | 'realtime'

/** A rule holds when any of its lists, whose words are divided by spaces, names the instrument. */
interface MarketRule {
  key: string
  markets?: string
  suffixes?: string
  types?: string
  kinds?: string
}

/**
 * Serves both as markets and as code suffixes, so a future is recognised by either.
 */
const FUTURES_EXCHANGES = 'SHF SHFE DCE CZC CZCE ZCE CFX CFFEX INE GFEX GFE'

/** The first match decides, so a foreign fund has its market's key before the mainland's funds are reached. */
const MARKET_RULES: MarketRule[] = [
  { key: 'jp', markets: 'JP', suffixes: 'JP' },
  { key: 'in', markets: 'IN', suffixes: 'IN' },
  { key: 'tw', markets: 'TW', suffixes: 'TW' },
  { key: 'sg', markets: 'SG SI', suffixes: 'SG SI' },
  { key: 'hk', markets: 'HK HKEX SEHK', suffixes: 'HK' },
  { key: 'kr', markets: 'KR KQ', suffixes: 'KR KQ' },
  { key: 'us', markets: 'US NASDAQ NYSE AMEX', suffixes: 'US' },
  { key: 'futures', markets: `FUT FUTURES ${FUTURES_EXCHANGES}`, suffixes: FUTURES_EXCHANGES },
  { key: 'cn-etf', types: 'etf fund' },
  { key: 'cn-bse', markets: 'BJ BSE', suffixes: 'BJ' },
  { key: 'cn', markets: 'SH SZ SSE SZSE CN CSI', suffixes: 'SH SZ' },
  { key: 'fx', markets: 'FOREX FXCM', types: 'forex', kinds: 'forex' },
  { key: 'commodity', markets: 'COMMODITY', types: 'commodity', kinds: 'otc-spot commodity' },
  { key: 'crypto', types: 'crypto cryptocurrency', kinds: 'crypto-spot' },
  { key: 'intl-futures', types: 'futures', kinds: 'intl-futures' },
]

/**
 * Accepts 600, 601, 603, 605, 688 and 689 in Shanghai, and 000 to 003, 300 and 301 in Shenzhen.
 * 600519.SH fits, 900901.SH does not.
 */
const A_SHARE_CODE = /^(?:(?:60[0135]|68[89])\d{3}\.SH|(?:00[0-3]|30[01])\d{3}\.SZ)$/
const LISTED_CODE = /^\d{6}\.S[HZ]$/
const SUPPORT_BY_CHANNEL: Record<ChannelCapability['channel'], OrderBookSupport> = {
  stream: 'realtime',
  rest: 'snapshot',
  'quote-snapshot': 'snapshot',
  none: 'unsupported',
}

export function isAShareSnapshotEligible(instrument: Classified): boolean {
  const { code, market, type } = factsOf(instrument)
  // A missing type passes, but the market has to be given: the code's suffix does not stand in for
  // it.
  return (!type || type === 'stock') && has('SH SZ SSE SZSE', market) && A_SHARE_CODE.test(code)
}

export function isCnFundSnapshotEligible(instrument: Classified): boolean {
  const { code, market, type } = factsOf(instrument)
  // Here the type is required, since the pattern takes any six digits and would let stocks
  // through.
  return has('etf fund', type) && has('CN SH SZ SSE SZSE', market) && LISTED_CODE.test(code)
}

export function isMainlandIndex(instrument: Classified): boolean {
  const { code, market, type, suffix } = factsOf(instrument)
  // The suffix stands in for a missing market, so a bare code with its suffix can still be an
  // index.
  return has('SH SZ BJ SSE SZSE BSE CN CSI', market || suffix) && isCnIndexInstrument(market || suffix, code, type)
}

/**
 * The order of the checks matters. A provider binding wins over all else, and indices come before
 * the rules, where 000001.SH would otherwise match `cn` by its market.
 */
export function instrumentMarketKey(instrument: Classified | null | undefined): string | undefined {
  if (!instrument) return undefined
  if (isProviderBound(instrument)) return resolveMarketDataSource(instrument)
  const facts = factsOf(instrument)
  const { code, market } = facts
  if (resolveMarketDataSource({ code }) === 'hyperliquid') return 'hyperliquid'
  if (isMainlandIndex(instrument)) return 'cn-index'
  const rule = MARKET_RULES.find((candidate) => matches(candidate, facts))
  // Only a pair with a slash in a currency or crypto market goes on to the last line. Anything
  // else without a rule has no key.
  if (rule || !has('FX CRYPTO CRYPTOCURRENCY', market) || !code.includes('/')) return rule?.key
  return code.endsWith('/USDC') ? 'hyperliquid' : 'crypto'
}

/** A market for which the service announces no depth has none. */
export function orderBookSupportOf(
  instrument: Classified | null | undefined,
  { depthByMarket = {} }: { depthByMarket?: Record<string, ChannelCapability> } = {},
): OrderBookSupport {
  if (!instrument) return 'unsupported'
  const key = instrumentMarketKey(instrument) ?? ''
  // Looks at own keys only, so a key that equals an inherited property name, or the empty one of
  // an unclassified instrument, finds no depth by accident.
  const depth = Object.hasOwn(depthByMarket, key) ? depthByMarket[key] : undefined
  const announced = depth?.available ? SUPPORT_BY_CHANNEL[depth.channel] : 'unsupported'
  // An instrument bound to a provider gets at most a snapshot, even where its market announces a
  // stream.
  if (isProviderBound(instrument)) return announced === 'unsupported' ? announced : 'snapshot'
  if (key === 'cn-index') return 'unsupported'
  // Eligible mainland stocks and funds get a snapshot whatever the service announces. The others
  // get what their market announces, such as `realtime` for a `stream` channel.
  return isAShareSnapshotEligible(instrument) || isCnFundSnapshotEligible(instrument) ? 'snapshot' : announced
}

/** The general provider serves many markets, so a binding to it says nothing about the market. */
function isProviderBound(instrument: Classified): boolean {
  return !!instrument.providerBindings?.length && !hasInfowayBinding(instrument)
}

function factsOf(instrument: Classified) {
  const [code, market] = [upperText(instrument.code), upperText(instrument.market)]
  const [type, kind] = [lowerText(instrument.type), lowerText(instrument.kind)]
  // The suffix is what follows the last dot: `SG` for D05.SG, and empty for BTC/USDC.
  return { code, market, type, kind, suffix: /\.(\w+)$/.exec(code)?.[1] ?? '' }
}

function matches({ markets, suffixes, types, kinds }: MarketRule, { market, suffix, type, kind }: Facts): boolean {
  // One matching list is enough, so a rule can be met by the suffix even when the market says
  // something else.
  return has(markets, market) || has(suffixes, suffix) || has(types, type) || has(kinds, kind)
}

function has(words: string | undefined, word: string): boolean {
  // Compares whole words, so `S` does not match `SH`. An empty fact matches no list, nor does a
  // list that the rule leaves out.
  return words?.split(' ').includes(word) ?? false
}
