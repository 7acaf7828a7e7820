import { t } from '#app/i18n/i18n.ts'
import { isFuturesSymbol } from '#packages/core/markets/codes/futuresSymbols.ts'
import { isCnBondInstrument, isCnIndexInstrument } from '#packages/core/markets/codes/mainlandInstruments.ts'
import { normalizeAssetType } from '#packages/core/markets/codes/normalizeAssetType.ts'
import { isAShareMarket, normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { formatCount, MISSING_NUMBER, type MaybeNumber } from './decimals.ts'
import { formatCompactAmount, joinValueAndUnit, WAN } from './magnitudes.ts'

const SHARES_PER_LOT = 100
const SHARE_TYPES = new Set(['STOCK', 'US-STOCK', 'ETF'])

/** "mainlandShares" arrive as shares and are shown as lots. */
type VolumeUnit = 'lots' | 'mainlandShares' | 'shares' | 'none'

export function formatVolumeByAsset(
  volume: MaybeNumber,
  marketOrType?: string | null,
  symbol?: string | null,
  { decimals = 2 }: { decimals?: number } = {},
): string {
  return isFiniteNumber(volume) ? formatInUnit(volume, volumeUnitOf(marketOrType, symbol), decimals) : MISSING_NUMBER
}

/** For callers that know the instrument's type but not its code. The lots of futures are written out unless asked. */
export function formatVolume(
  volume: MaybeNumber,
  market?: string | null,
  type?: string | null,
  { abbreviateFutures = false } = {},
): string {
  if (!isFiniteNumber(volume)) return MISSING_NUMBER
  const assetType = normalizeAssetType(type)
  if (assetType === 'futures' || normalizeMarketCode(market) === 'FUTURES') {
    return abbreviateFutures ? formatLots(volume) : withLotsUnit(formatCount(volume))
  }
  if (assetType === 'index') return formatLots(volume)
  return formatInUnit(volume, assetType === 'bond' ? 'none' : volumeUnitOf(market || type, undefined), 2)
}

function formatInUnit(volume: number, unit: VolumeUnit, decimals: number): string {
  switch (unit) {
    case 'lots':
      return formatLots(volume)
    case 'mainlandShares':
      return formatLots(volume / SHARES_PER_LOT)
    case 'shares':
      return joinValueAndUnit(
        formatCompactAmount(volume, decimals),
        t('platformUi.formatters.shares', { count: volume }),
      )
    case 'none':
      return formatCompactAmount(volume, decimals)
  }
}

function formatLots(lots: number): string {
  return withLotsUnit(Math.abs(lots) < WAN ? String(Math.round(lots)) : formatCompactAmount(lots))
}

function withLotsUnit(text: string): string {
  return joinValueAndUnit(text, t('platformUi.formatters.lots', { count: text }))
}

function volumeUnitOf(marketOrType: unknown, symbol: unknown): VolumeUnit {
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
