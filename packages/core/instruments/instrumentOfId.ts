import { OVERSEAS_MARKETS, type MarketCode } from '#packages/core/markets/marketCode.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'

/** What an identifier such as "global.hk-stock.infoway.00700-hk" tells of its instrument. */
export interface IdentifiedInstrument {
  /** Undefined where nothing tells it. */
  market: MarketCode | undefined
  /** Only where it decides by which clock the instrument is read. */
  type?: 'crypto' | 'futures'
  /** As screens write it: 600519.SH, 00700.HK, AAPL, EUR/USD. */
  code: string
}

const MARKETS = new Map<string, MarketCode>([
  ['sse', 'SH'],
  ['szse', 'SZ'],
  ['bse', 'BJ'],
  ['csi', 'CSI'],
  ['hkex', 'HK'],
])

const COUNTRY_CLASS = new RegExp(`^(${OVERSEAS_MARKETS.join('|').toLowerCase()})-`)
const PAIRS_BY_CLASS: [RegExp, RegExp][] = [
  [/^(?:fx|commodity)$/, /^([A-Z]{3})([A-Z]{3})$/],
  [/^crypto/, /^([A-Z\d]+?)-?(USD[TC]?)$/],
]
const COIN_CLASS = /^(?:crypto|perpetual)/
const FUTURES_CLASS = /^(?:commodity|global-futures)$/

/** For places that have an identifier alone. The catalogue knows better, where it has been read. */
export function instrumentOfId(instrumentId: string): IdentifiedInstrument {
  const parts = instrumentId.toLowerCase().split('.')
  const [domain, kind = '', exchange = ''] = parts
  const code = upperText(parts.at(-1))
  if (domain === 'global') return ofWorld(kind, exchange, code)
  const market = domain === 'cn' && kind.startsWith('futures') ? 'FUTURES' : MARKETS.get(exchange)
  return { market, code: market && /^\d+$/.test(code) ? `${code}.${market}` : code }
}

function ofWorld(kind: string, venue: string, code: string): IdentifiedInstrument {
  const country = COUNTRY_CLASS.exec(kind)?.[1]
  if (country) {
    const market = country.toUpperCase() as MarketCode
    const bare = code.endsWith(`-${market}`) ? code.slice(0, -market.length - 1) : code
    return { market, code: market === 'US' ? bare : `${bare}.${market}` }
  }
  const pair = PAIRS_BY_CLASS.find(([pairClass]) => pairClass.test(kind))?.[1].exec(code)
  const isOfOtherVenue = venue === 'okx' || kind === 'perpetual'
  return {
    market: 'FX',
    ...(COIN_CLASS.test(kind) ? { type: 'crypto' } : FUTURES_CLASS.test(kind) ? { type: 'futures' } : {}),
    code: isOfOtherVenue ? `${venue}:${code}` : pair ? `${pair[1]}/${pair[2]}` : code,
  }
}
