// What an answer knows of an instrument by its identifier alone, as tables, cards and candles need it.
import { formatVolumeByAsset } from '#app/i18n/numbers/formatVolumeByAsset.ts'
import { formatDateInMarketZone, formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { agentTimeZoneFor, chartDayZone } from '#agent/asking/data/agentTimes.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { findRegisteredInstrument } from '#market-data/instruments/instrumentRegistry.ts'
import { instrumentPriceDecimals } from '#packages/core/instruments/prices/instrumentPriceDecimals.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { SHARES_PER_LOT, volumeUnitOf } from '#packages/core/instruments/volumeUnitOf.ts'
import { resolveBarDisplayTime } from '#packages/core/markets/bar-grid/resolveBarDisplayTime.ts'
import { isDatedTimeframe } from '#packages/core/markets/timeframes/isDatedTimeframe.ts'

const MARKETS = new Map([
  ['sse', 'SH'],
  ['szse', 'SZ'],
  ['bse', 'BJ'],
  ['hkex', 'HK'],
])

/** 600519.SH of "cn.stock.sse.600519". */
export function instrumentCodeOf(instrumentId: string): string {
  const known = findRegisteredInstrument(instrumentId)
  if (known) return known.displaySymbol
  const code = instrumentId.split('.').at(-1)!.toUpperCase()
  const market = marketOf(instrumentId)
  return market && /^\d+$/.test(code) ? `${code}.${market}` : code
}

/** What the reader calls an instrument, or its code while the page has not seen it. */
export function instrumentNameOf(instrumentId: string): string {
  const stock = knownStockOf(instrumentId)
  return stock ? instrumentDisplayName(stock) : instrumentCodeOf(instrumentId)
}

/** Undefined while the page has not seen the instrument. */
export function knownStockOf(instrumentId: string): StockInfo | undefined {
  const known = findRegisteredInstrument(instrumentId)
  return (known && catalogInstrumentToStockInfo(known)) ?? undefined
}

/** In how many decimals a price of the instrument is quoted. Undefined where nothing tells its market. */
export function answerQuoteDecimals(price: number, instrumentId: string): number | undefined {
  const { market, code } = marketAndCodeOf(instrumentId)
  return market ? instrumentPriceDecimals(price, market, code) : undefined
}

/** The volume with its unit, as on the other screens. Answers count that of mainland shares in lots. */
export function answerVolumeText(volume: number, instrumentId: string): string {
  const { market, code } = marketAndCodeOf(instrumentId)
  const isInLots = volumeUnitOf(market, code) === 'mainlandShares'
  return formatVolumeByAsset(isInLots ? volume * SHARES_PER_LOT : volume, market, code)
}

/** When a bar was, as the chart names it: 2024-03-05, or 2024-03-05 10:30. */
export function barTimeText(startMs: number, period: string, instrumentId: string): string {
  if (isDatedTimeframe(period)) return formatDateInMarketZone(startMs, chartDayZone(instrumentId))
  const instrument = { market: marketOf(instrumentId), code: instrumentCodeOf(instrumentId) }
  return formatDateTimeInZone(resolveBarDisplayTime(startMs, instrument, period), agentTimeZoneFor(instrumentId))
}

function marketAndCodeOf(instrumentId: string): { market?: string | undefined; code: string } {
  return knownStockOf(instrumentId) ?? { market: marketOf(instrumentId), code: instrumentCodeOf(instrumentId) }
}

function marketOf(instrumentId: string): string | undefined {
  const [domain, kind = '', exchange = ''] = instrumentId.toLowerCase().split('.')
  if (domain === 'cn' && kind.startsWith('futures')) return 'FUTURES'
  return MARKETS.get(exchange)
}
