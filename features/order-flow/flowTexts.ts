import { t as globalT, type Translate } from '#app/i18n/i18n.ts'
import { formatCompactAmount, usesEnglishMagnitudes } from '#app/i18n/numbers/magnitudes.ts'
import { formatPercentLabel } from '#app/i18n/numbers/percent.ts'
import { formatClockInZone as formatClockShortInZone } from '#app/i18n/time/zoneTexts.ts'
import { pricePrecisionFor } from '#features/picker/select/formatPickerPrice.ts'
import { instrumentPriceDecimals } from '#packages/core/instruments/prices/instrumentPriceDecimals.ts'
import { volumeUnitOf } from '#packages/core/instruments/volumeUnitOf.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { MINUTE_MS, SECOND_MS, twoDigits } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatCount, formatFixed, MISSING_NUMBER, type MaybeNumber } from '#packages/core/numbers/decimals.ts'

export { formatClockShortInZone }

const SHARES_PER_LOT = 100
export const FLOW_PERCENT_DECIMALS = 1
/** From each size on, so many decimals at most. */
const DECIMALS = [
  { from: 1, most: 2 },
  { from: 0.01, most: 4 },
  { from: 0.0001, most: 6 },
  { from: 0.00000001, most: 8 },
]
const COMPACT_FROM = { english: 1_000_000, other: 10_000 }

/** A volume or an amount, short enough for a narrow column. */
export function formatFlowNumber(value: number): string {
  if (!isFiniteNumber(value) || value <= 0) return '0'
  if (value >= COMPACT_FROM[usesEnglishMagnitudes() ? 'english' : 'other']) return formatCompactAmount(value)
  if (value >= 100) return formatCount(value)
  const row = DECIMALS.find(({ from }) => value >= from)
  return row
    ? Number(value.toFixed(row.most))
        .toFixed(row.most)
        .replace(/\.?0+$/, '')
    : '<0.00000001'
}

export function formatSignedFlowNumber(value: number): string {
  if (!isFiniteNumber(value) || value === 0) return '0'
  return (value > 0 ? '+' : '-') + formatFlowNumber(Math.abs(value))
}

export function fmtPct(value: MaybeNumber): string {
  return formatPercentLabel(value, FLOW_PERCENT_DECIMALS)
}

/** Hours, minutes and seconds. */
export function formatClockInZone(timeMs: number, zone: string): string {
  if (!timeMs) return '--:--:--'
  return `${formatClockShortInZone(timeMs, zone)}:${twoDigits(Math.floor((timeMs % MINUTE_MS) / SECOND_MS))}`
}

/**
 * A price with as many decimals as in the head of the tab, and as many as its step has where those are more. The prices
 * of a small coin then stand below one another.
 */
export function flowPriceText(price: MaybeNumber, stock: StockInfo): string {
  if (!isFiniteNumber(price) || price <= 0) return MISSING_NUMBER
  const { market, code, tickSize } = stock
  const stepDecimals = tickSize ? pricePrecisionFor(stock) : 0
  return formatFixed(price, Math.max(stepDecimals, instrumentPriceDecimals(price, market, code)))
}

/** Mainland shares are traded and quoted by the hundred. */
export function isQuotedInLots({ market, code }: StockInfo): boolean {
  return volumeUnitOf(market, code) === 'mainlandShares'
}

export function toQuotedVolume(volume: number, stock: StockInfo): number {
  return isQuotedInLots(stock) ? volume / SHARES_PER_LOT : volume
}

/** Says why there is no order book. */
export function orderFlowWaitingDepthText(
  open: boolean,
  reason: 'unsupported' | 'unavailable' | null,
  t: Translate = globalT,
): string {
  const text = (name: string) => t(`panelExtras.orderFlow.${name}`)
  if (reason === 'unsupported') return text('depthUnsupported')
  if (reason === 'unavailable') return text(open ? 'depthUnavailable' : 'closedNoDepth')
  return text(open ? 'waitingDepth' : 'closedAutoUpdate')
}

/** Says why there are no trades. */
export function orderFlowEmptyTradesText(open: boolean, hasTimedOut: boolean, t: Translate = globalT): string {
  if (!open) return t('panelExtras.orderFlow.closedNoTrades')
  return t(`panelExtras.orderFlow.${hasTimedOut ? 'tradesUnavailable' : 'waitingTrades'}`)
}
