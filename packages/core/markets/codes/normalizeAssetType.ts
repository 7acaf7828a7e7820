import type { AssetType } from '#packages/core/markets/assetType.ts'
import { invertGroups } from '#packages/core/records/invertGroups.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { CRYPTO_BASE_SYMBOLS } from './cryptoSymbols.ts'

export const SPOT_COMMODITY_BASES: ReadonlySet<string> = new Set(['XAU', 'XAG', 'XPT', 'XPD', 'WTI', 'XBR'])

const ASSET_TYPE_BY_NAME = invertGroups<AssetType>({
  index: ['INDEX', 'INDICES', 'CSI', 'BENCHMARK'],
  etf: ['ETF', 'FUND', 'LOF', 'MUTUAL_FUND'],
  bond: ['BOND', 'DEBT', 'CONVERTIBLE_BOND', 'CBOND'],
  futures: ['FUTURES', 'FUT'],
  forex: ['FOREX', 'FX', 'FXCM'],
  crypto: ['CRYPTO', 'CRYPTOCURRENCY', 'COIN', 'DIGITAL_CURRENCY'],
})

export function normalizeAssetType(type: unknown): AssetType {
  return ASSET_TYPE_BY_NAME.get(upperText(type)) ?? 'stock'
}

/** Coins, spot commodities and currencies share the market FX; the base of a pair tells them apart. */
export function refineFxAssetType(symbol: unknown, fallback: AssetType): AssetType {
  const base = pairBaseOf(symbol)
  if (base === null) return fallback
  if (CRYPTO_BASE_SYMBOLS.has(base)) return 'crypto'
  if (SPOT_COMMODITY_BASES.has(base)) return 'futures'
  return fallback === 'stock' ? 'forex' : fallback
}

/** "BTC" of btc/usdt; null for a symbol that is no pair. */
export function pairBaseOf(symbol: unknown): string | null {
  const text = upperText(symbol)
  const slash = text.indexOf('/')
  return slash < 0 ? null : text.slice(0, slash)
}
