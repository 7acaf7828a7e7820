/*
 * Picks the time zone for a market or a single instrument. A market maps to one zone through the
 * table, but an instrument on FX is placed by its type and code. A market that cannot be
 * normalized counts as SH, so Beijing time is the default.
 */
import {
  normalizeAssetType,
  refineFxAssetType,
  SPOT_COMMODITY_BASES,
} from '#packages/core/markets/codes/normalizeAssetType.ts'
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { lowerText, trimmedText, upperText } from '#packages/core/records/trimmedText.ts'

export const BEIJING_TIME_ZONE = 'Asia/Shanghai'
export const NEW_YORK_TIME_ZONE = 'America/New_York'
export const DEFAULT_MARKET_TIME_ZONE = BEIJING_TIME_ZONE

/**
 * Keyed by `MarketCode`, so a new market does not compile until it has a zone here.
 */
export const MARKET_TIME_ZONES: Readonly<Record<MarketCode, string>> = {
  SH: BEIJING_TIME_ZONE,
  SZ: BEIJING_TIME_ZONE,
  BJ: BEIJING_TIME_ZONE,
  CSI: BEIJING_TIME_ZONE,
  FUTURES: BEIJING_TIME_ZONE,
  HK: 'Asia/Hong_Kong',
  US: NEW_YORK_TIME_ZONE,
  JP: 'Asia/Tokyo',
  KR: 'Asia/Seoul',
  IN: 'Asia/Kolkata',
  TW: 'Asia/Taipei',
  FX: 'UTC',
}

const NEW_YORK_COMMODITIES = new Set([...SPOT_COMMODITY_BASES, 'HG1'])

export interface ZonedInstrument {
  market?: string | null
  type?: string | null
  code?: string | null
}

/**
 * Knows the market alone, so FX is UTC here even for an instrument that `marketTimeZone` would put
 * in New York.
 */
export function marketTimeZoneForMarket(market: unknown): string {
  return MARKET_TIME_ZONES[normalizeMarketCode(market) ?? 'SH']
}

/** The zone in which the instrument's times are shown. */
export function marketTimeZone(instrument?: ZonedInstrument | null): string {
  const market = normalizeMarketCode(instrument?.market) ?? 'SH'
  return instrument && market === 'FX' ? fxTimeZone(instrument) : MARKET_TIME_ZONES[market]
}

/** Market FX also lists overseas shares. An instrument without a type is not one of them. */
export function isFxListedStock(code: unknown, type: unknown): boolean {
  return refineFxAssetType(code, trimmedText(type) ? normalizeAssetType(type) : 'forex') === 'stock'
}

/** Asian markets date daily bars by their own clock; the US and the around-the-clock markets by the UTC day. */
export function dailyBarTimeZone(marketZone: string): string {
  // `Asia/Tokyo` comes back as it is, while New York and zones outside the table give UTC. The
  // comparison is by exact text, so another name for a listed zone also gives UTC.
  return marketZone !== NEW_YORK_TIME_ZONE && Object.values(MARKET_TIME_ZONES).includes(marketZone) ? marketZone : 'UTC'
}

/**
 * The order matters: crypto is settled by type before the code is looked at, so no code can move
 * it to New York.
 */
function fxTimeZone(instrument: ZonedInstrument): string {
  const type = lowerText(instrument.type)
  const code = upperText(instrument.code)
  if (type === 'crypto') return 'UTC'
  if (type === 'futures' || (code && isFxListedStock(code, type))) return NEW_YORK_TIME_ZONE
  // Only the part before the slash is looked up, so `XAU/USD` is tested as `XAU`. `split` yields
  // at least one item even for an empty code, which is why the `!` holds.
  return NEW_YORK_COMMODITIES.has(code.split('/', 1)[0]!) ? NEW_YORK_TIME_ZONE : 'UTC'
}
