import { isFuturesSymbol } from '#packages/core/markets/codes/futuresSymbols.ts'
import { isCnBondInstrument, isCnIndexInstrument } from '#packages/core/markets/codes/mainlandInstruments.ts'
import { normalizeAssetType } from '#packages/core/markets/codes/normalizeAssetType.ts'
import { isAShareMarket, normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'

export const SHARES_PER_LOT = 100
const SHARE_TYPES = new Set(['STOCK', 'US-STOCK', 'ETF'])

/** "mainlandShares" arrive as shares and are shown as lots. */
export type VolumeUnit = 'lots' | 'mainlandShares' | 'shares' | 'none'

export function volumeUnitOf(marketOrType: unknown, symbol: unknown): VolumeUnit {
  const market = normalizeMarketCode(marketOrType, symbol)
  if (market === 'FUTURES' || market === 'CSI' || normalizeAssetType(marketOrType) === 'index') return 'lots'
  if (isFuturesSymbol(symbol)) return 'lots'
  if (market === 'FX') return 'none'
  // Korean codes have six digits too, so the mainland's code ranges hold only there.
  if (market && !isAShareMarket(market)) return 'shares'
  if (isCnIndexInstrument(market, symbol)) return 'lots'
  if (!market && upperText(marketOrType) !== 'CN') return SHARE_TYPES.has(upperText(marketOrType)) ? 'shares' : 'none'
  // Bonds are an exception, because their lot is not a hundred units.
  return isCnBondInstrument(symbol, marketOrType) ? 'none' : 'mainlandShares'
}
