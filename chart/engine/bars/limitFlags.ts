import type { Candle, LimitFlag } from '#packages/core/bars/Candle.ts'
import { quotedDecimals } from '#packages/core/instruments/prices/quotedDecimals.ts'
import {
  isCnMarketCode,
  marketFromSymbol,
  normalizeMarketCode,
} from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { inferPriceLimitPct, limitHistoryOf } from '#packages/core/markets/priceLimits.ts'
import { splitCustomTimeframe } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { calendarPeriodOf } from '#packages/core/markets/zones/periodStartDate.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import { LIMIT_CODES, type ChartBars } from './ChartBars.ts'

const CHINA_OFFSET_MS = 8 * HOUR_MS
/** In price steps. Corrects floating-point error: 1.15 × 1.1 gives 1.2649999…, which the exchange rounds to 1.27. */
const ROUNDING_SLACK = 1e-6

/** These assets have no price limit, although their codes look like those of stocks. */
const WITHOUT_STOCK_LIMIT = new Set(['index', 'bond'])

/** The rule for checking the bars of one instrument and timeframe against its daily price limit. */
export interface LimitRule {
  mode: 'daily' | 'intraday'
  /** The exchange rounds a limit to a price that can be quoted: a cent for stocks, a tenth of one for funds. */
  decimals: number
  limitPctForTime: (time: number) => number
}

/** Returns null outside the mainland stock markets, and for bars that span several days. */
export function limitRuleFor(
  code: string,
  name: string,
  market: string,
  timeframe: string,
  assetType = '',
): LimitRule | null {
  const isMainland = [market, marketFromSymbol(code)].every((named) => !named || isCnMarketCode(named))
  const mode = limitModeForTimeframe(normalizeTimeframe(timeframe))
  if (!code || !isMainland || !mode || WITHOUT_STOCK_LIMIT.has(assetType)) return null
  const decimals = quotedDecimals(normalizeMarketCode(market, code), code)
  return { mode, decimals, limitPctForTime: limitHistoryOf(code, name, inferPriceLimitPct(code)) }
}

/** Flags the bars of a whole series that closed at their limit. Previous closes must be filled. */
export function applyLimitFlags(
  { length, time, close, prevClose, limitFlag }: ChartBars,
  rule: LimitRule | null,
): void {
  limitFlag.fill(0)
  if (!rule) return
  let reference = NaN
  for (let i = 0; i < length; i++) {
    if (rule.mode === 'daily') reference = prevClose[i]!
    else if (i > 0 && tradingDayIndex(time[i]!) !== tradingDayIndex(time[i - 1]!)) reference = close[i - 1]!
    const flag = flagOf(close[i]!, reference, rule.limitPctForTime(time[i]!), rule.decimals)
    if (flag) limitFlag[i] = LIMIT_CODES[flag]
  }
}

/** Returns the flag of a live bar that is about to replace or follow the last bar of `series`. */
export function liveLimitFlag(bar: Candle, series: ChartBars, rule: LimitRule | null): LimitFlag | undefined {
  if (!rule) return undefined
  const reference = rule.mode === 'daily' ? bar.prevClose : previousTradingDayClose(bar, series)
  return flagOf(bar.close, reference ?? NaN, rule.limitPctForTime(bar.time), rule.decimals)
}

/**
 * Fills in the missing previous closes. One that came with the bar is kept, because after a dividend it differs from
 * the close of the bar before.
 */
export function fillPrevCloseInBatch({ length, close, prevClose }: ChartBars): void {
  for (let i = 1; i < length; i++) {
    if (Number.isNaN(prevClose[i])) prevClose[i] = close[i - 1]!
  }
}

/** Fills in the previous close of a live bar that is about to replace or follow the last bar of `series`. */
export function fillPrevCloseFromSeries(bar: Candle, series: ChartBars): void {
  const last = series.length - 1
  const prevClose = series.time[last] === bar.time ? series.prevClose[last] : series.close[last]
  if (Number.isFinite(prevClose)) bar.prevClose ??= prevClose
}

function previousTradingDayClose(bar: Candle, { length, time, close }: ChartBars): number | undefined {
  const day = tradingDayIndex(bar.time)
  return close[lastIndexWhere(length, (index) => tradingDayIndex(time[index]!) < day)]
}

function limitModeForTimeframe(timeframe: string): LimitRule['mode'] | null {
  if (timeframe === '1d') return 'daily'
  const unit = splitCustomTimeframe(timeframe)?.unit
  const spansDays = unit ? unit !== 'm' && unit !== 'H' : calendarPeriodOf(timeframe) !== undefined
  return spansDays ? null : 'intraday'
}

function tradingDayIndex(time: number): number {
  return Math.floor((time + CHINA_OFFSET_MS) / DAY_MS)
}

function flagOf(close: number, reference: number, pct: number, decimals: number): LimitFlag | undefined {
  if (!(reference > 0 && pct > 0)) return undefined
  const stepsPerUnit = 10 ** decimals
  const halfStep = 0.5 / stepsPerUnit
  if (close >= roundToStep(reference * (1 + pct), stepsPerUnit) - halfStep) return 'up'
  return close <= roundToStep(reference * (1 - pct), stepsPerUnit) + halfStep ? 'down' : undefined
}

function roundToStep(price: number, stepsPerUnit: number): number {
  return Math.round(price * stepsPerUnit + ROUNDING_SLACK) / stepsPerUnit
}
