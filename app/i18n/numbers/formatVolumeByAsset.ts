/*
 * Writes a traded volume in the unit that its instrument is counted in: lots, shares or a bare
 * number. Callers with a symbol get the unit from `volumeUnitOf`, while `formatVolume` first sorts
 * by asset type, because it has no code to go by. Volumes that arrive in shares of a mainland
 * instrument are divided by `SHARES_PER_LOT`; those already in lots must not be.
 */
import { t } from '#app/i18n/i18n.ts'
import { SHARES_PER_LOT, volumeUnitOf, type VolumeUnit } from '#packages/core/instruments/volumeUnitOf.ts'
import { normalizeAssetType } from '#packages/core/markets/codes/normalizeAssetType.ts'
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatCount, MISSING_NUMBER, type MaybeNumber } from '#packages/core/numbers/decimals.ts'
import { WAN } from '#packages/core/numbers/magnitudes.ts'
import { formatCompactAmount, joinValueAndUnit } from './magnitudes.ts'

export function formatVolumeByAsset(
  volume: MaybeNumber,
  marketOrType?: string | null,
  symbol?: string | null,
  { decimals = 2 }: { decimals?: number } = {},
): string {
  return isFiniteNumber(volume) ? formatInUnit(volume, volumeUnitOf(marketOrType, symbol), decimals) : MISSING_NUMBER
}

/** The number of `formatVolumeByAsset` without its unit, for places beside which the unit stands already. */
export function formatVolumeFigure(
  volume: number,
  { market, code, decimals }: { market: string; code: string; decimals: number },
): string {
  const unit = volumeUnitOf(market, code)
  if (unit === 'lots') return figureOfLots(volume, decimals)
  return unit === 'mainlandShares'
    ? figureOfLots(volume / SHARES_PER_LOT, decimals)
    : formatCompactAmount(volume, decimals)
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
  // Either sign is enough, so a futures market with no type still counts as futures.
  if (assetType === 'futures' || normalizeMarketCode(market) === 'FUTURES') {
    // 123456 reads 123,456手 here, where `formatLots` would shorten it to 12.35万手.
    return abbreviateFutures ? formatLots(volume) : withLotsUnit(formatCount(volume))
  }
  // Decided before the market is asked: on SH, 123456 of an index stays 12.35万手, while the same
  // volume of a stock is divided to 1235手.
  if (assetType === 'index') return formatLots(volume)
  // With `||`, an empty market also gives way to the type.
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
  return withLotsUnit(figureOfLots(lots))
}

function figureOfLots(lots: number, decimals?: number): string {
  // The size is compared before it is rounded, so 9999.6 becomes "10000" and not a compact amount.
  // Without `decimals`, the compact form takes its default of two.
  return Math.abs(lots) < WAN ? String(Math.round(lots)) : formatCompactAmount(lots, decimals)
}

function withLotsUnit(text: string): string {
  // The count is the text as written, after rounding and shortening.
  return joinValueAndUnit(text, t('platformUi.formatters.lots', { count: text }))
}
