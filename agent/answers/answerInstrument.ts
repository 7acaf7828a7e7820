// What an answer knows of an instrument by its identifier alone, as tables, cards and candles need it.
import { formatVolumeByAsset } from '#app/i18n/numbers/formatVolumeByAsset.ts'
import { formatDateInMarketZone, formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { chartDayZone } from '#agent/asking/data/agentTimes.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import { instrumentDisplayName, type InstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { findRegisteredInstrument } from '#market-data/instruments/instrumentRegistry.ts'
import { instrumentOfId } from '#packages/core/instruments/instrumentOfId.ts'
import { instrumentPriceDecimals } from '#packages/core/instruments/prices/instrumentPriceDecimals.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { SHARES_PER_LOT, volumeUnitOf } from '#packages/core/instruments/volumeUnitOf.ts'
import { resolveBarDisplayTime } from '#packages/core/markets/bar-grid/resolveBarDisplayTime.ts'
import { isDatedTimeframe } from '#packages/core/markets/timeframes/isDatedTimeframe.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'

/** 600519.SH of "cn.stock.sse.600519". */
export function instrumentCodeOf(instrumentId: string): string {
  return findRegisteredInstrument(instrumentId)?.displaySymbol ?? instrumentOfId(instrumentId).code
}

/**
 * What the reader calls an instrument. A name that isn't known yet is requested, and the code stands in. A component calls
 * `useInstrumentNames`, so that it renders again when the name has come.
 */
export function instrumentNameOf(instrumentId: string, nameOf: InstrumentNames['nameOf'] = instrumentDisplayName) {
  const stock = knownStockOf(instrumentId) ?? namelessStockOf(instrumentId)
  return (stock && nameOf(stock)) || instrumentCodeOf(instrumentId)
}

/** Undefined while the page has not seen the instrument. */
function knownStockOf(instrumentId: string): StockInfo | undefined {
  const known = findRegisteredInstrument(instrumentId)
  return (known && catalogInstrumentToStockInfo(known)) ?? undefined
}

/** In how many decimals a price of the instrument is quoted. Undefined where nothing tells it, as of an unknown coin. */
export function answerQuoteDecimals(price: number, instrumentId: string): number | undefined {
  const known = knownStockOf(instrumentId)
  const { market, code } = known ?? instrumentOfId(instrumentId)
  return market && (known || market !== 'FX') ? instrumentPriceDecimals(price, market, code) : undefined
}

/** The volume with its unit, as on the other screens. Answers count that of mainland shares in lots. */
export function answerVolumeText(volume: number, instrumentId: string): string {
  const { market, code } = knownStockOf(instrumentId) ?? instrumentOfId(instrumentId)
  const isInLots = volumeUnitOf(market, code) === 'mainlandShares'
  return chartVolumeText(isInLots ? volume * SHARES_PER_LOT : volume, instrumentId)
}

/** A volume as the chart's bars have it: that of mainland shares in shares. */
export function chartVolumeText(volume: number, instrumentId: string): string {
  const { market, code } = knownStockOf(instrumentId) ?? instrumentOfId(instrumentId)
  return formatVolumeByAsset(volume, market, code)
}

/** When a bar was, as the chart names it: 2024-03-05, or 2024-03-05 10:30 by the clock of its market. */
export function barTimeText(startMs: number, period: string, instrumentId: string): string {
  if (isDatedTimeframe(period)) return formatDateInMarketZone(startMs, chartDayZone(instrumentId))
  const instrument = instrumentOfId(instrumentId)
  return formatDateTimeInZone(resolveBarDisplayTime(startMs, instrument, period), marketTimeZone(instrument))
}

/**
 * How many decimals the prices of a list of levels have. Without an instrument, as many as the most exact one: a single one
 * is a price whose last digit is 0.
 */
export function levelDecimals(prices: readonly number[], instrumentId = ''): number {
  const quoted = prices.flatMap((price) => answerQuoteDecimals(price, instrumentId) ?? [])
  if (quoted.length > 0) return Math.max(...quoted)
  const decimals = Math.max(0, ...prices.map((price) => String(price).split('.')[1]?.length ?? 0))
  return decimals === 1 ? 2 : decimals
}

function namelessStockOf(instrumentId: string): StockInfo | undefined {
  const { market, type = 'stock', code } = instrumentOfId(instrumentId)
  return market && { instrumentId, name: '', market, type, code }
}
