import { refineFxAssetType } from '#packages/core/markets/codes/normalizeAssetType.ts'

/** Currencies and spot commodities have three letters; futures (HG1/USD) and stablecoins (…/USDT) do not. */
const SPOT_PAIR = /^[A-Z]{3}\/[A-Z]{3}$/i

/** Over-the-counter instruments: whatever volume their feed reports is one dealer's, so it is not shown. */
export function hasNoCentralizedVolume({ symbolCode }: { symbolCode?: string | null | undefined }): boolean {
  return SPOT_PAIR.test(symbolCode ?? '') && refineFxAssetType(symbolCode, 'stock') !== 'crypto'
}
