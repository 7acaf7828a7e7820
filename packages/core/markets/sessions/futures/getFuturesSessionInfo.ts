/*
 * Precomputes the trading hours of mainland futures products and hands them out by symbol. While
 * the module loads, each row of the product table becomes one record, with day segments chosen by
 * exchange and product and an optional night segment parsed from clock texts. A lookup then only
 * resolves the symbol to a product code and returns the stored record, so repeated calls yield the
 * same object, which getSessionProfile relies on as a cache key.
 */
import { resolveFuturesProductCode } from '#packages/core/markets/codes/futuresSymbols.ts'
import {
  CFFEX_BOND_DAY_SEGMENTS,
  CFFEX_INDEX_DAY_SEGMENTS,
  COMMODITY_DAY_SEGMENTS,
  SGE_DAY_SEGMENTS,
  type DaySegment,
} from '#packages/core/markets/futures/daySegments.ts'
import type { FuturesExchange } from '#packages/core/markets/futures/futuresExchanges.ts'
import {
  CFFEX_BOND_PRODUCTS,
  FUTURES_PRODUCTS,
  type FuturesProduct,
} from '#packages/core/markets/futures/futuresProducts.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { clamp } from '#packages/core/math/clamp.ts'

interface NightSegment extends DaySegment {
  crossesMidnight: boolean
}

export interface FuturesSessionInfo {
  productCode: string
  exchange: FuturesExchange
  daySegments: readonly DaySegment[]
  nightSegment: NightSegment | null
}

/**
 * Both start times must stay above the map below, because its initialiser already reads them while
 * the module loads.
 */
const NIGHT_START = '21:00'
const GOLD_EXCHANGE_NIGHT_START = '20:00'

const SESSIONS_BY_PRODUCT = new Map(FUTURES_PRODUCTS.map((product) => [product.productCode, sessionInfoOf(product)]))

/** One shared record for each product. */
export function getFuturesSessionInfo(symbol: unknown): Readonly<FuturesSessionInfo> | null {
  return SESSIONS_BY_PRODUCT.get(resolveFuturesProductCode(symbol) ?? '') ?? null
}

/** The night's close in minutes after the midnight before it opened: 01:00 is 1500. */
export function nightCloseMinute({ end, crossesMidnight }: NightSegment): number {
  return crossesMidnight ? MINUTES_PER_DAY + end : end
}

function sessionInfoOf(product: FuturesProduct): FuturesSessionInfo {
  const { productCode, exchange } = product
  return { productCode, exchange, daySegments: daySegmentsOf(product), nightSegment: nightSegmentOf(product) }
}

function daySegmentsOf({ exchange, productCode }: FuturesProduct): readonly DaySegment[] {
  if (exchange === 'CFX')
    return CFFEX_BOND_PRODUCTS.has(productCode) ? CFFEX_BOND_DAY_SEGMENTS : CFFEX_INDEX_DAY_SEGMENTS
  return exchange === 'SGE' ? SGE_DAY_SEGMENTS : COMMODITY_DAY_SEGMENTS
}

/**
 * A product without a night end has no night session, whatever its start says. A 21:00 to 02:30
 * night gives start 1260 and end 150, so it crosses midnight; 21:00 to 23:00 gives 1260 and 1380
 * and does not.
 */
function nightSegmentOf({ exchange, nightStart, nightEnd }: FuturesProduct): NightSegment | null {
  if (!nightEnd) return null
  const start = clockMinutes(nightStart ?? (exchange === 'SGE' ? GOLD_EXCHANGE_NIGHT_START : NIGHT_START))
  const end = clockMinutes(nightEnd)
  return { start, end, crossesMidnight: end < start }
}

function clockMinutes(clock: string): number {
  const match = /^(\d{1,2}):(\d\d)$/.exec(clock.trim())
  // Text that is not a clock time counts as minute 0. An end of 24:00 stays 1440 and is not folded
  // to 0.
  return match ? clamp(Number(match[1]) * 60 + Number(match[2]), 0, MINUTES_PER_DAY) : 0
}
