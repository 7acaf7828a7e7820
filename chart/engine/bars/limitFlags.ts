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
/** In price steps: more than floating-point error, and less than any limit lies beside the middle of two prices. */
const TIE_SLACK = 0.01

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

/**
 * Flags the bars of a whole series that closed at their limit. Previous closes must be filled. Those of intraday bars
 * count where a day begins.
 */
export function applyLimitFlags(
  { length, time, close, prevClose, adjustmentFactor, limitFlag }: ChartBars,
  rule: LimitRule | null,
): void {
  limitFlag.fill(0)
  if (!rule) return
  let reference = NaN
  for (let i = 0; i < length; i++) {
    const beginsDay = i === 0 || tradingDayIndex(time[i]!) !== tradingDayIndex(time[i - 1]!)
    if (beginsDay || rule.mode === 'daily') reference = prevClose[i]!
    const flag = flagOf(rule, time[i]!, close[i]!, reference, adjustmentFactor[i])
    if (flag) limitFlag[i] = LIMIT_CODES[flag]
  }
}

/** Returns the flag of a live bar that is about to replace or follow the last bar of `series`. */
export function liveLimitFlag(bar: Candle, series: ChartBars, rule: LimitRule | null): LimitFlag | undefined {
  if (!rule) return undefined
  const reference = rule.mode === 'daily' ? bar.prevClose : previousTradingDayClose(bar, series)
  return flagOf(rule, bar.time, bar.close, reference ?? NaN, bar.adjustmentFactor)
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

/** The first bar of a day has it. The live bar itself may be that one. */
function previousTradingDayClose(bar: Candle, { length, time, prevClose }: ChartBars): number | undefined {
  const day = tradingDayIndex(bar.time)
  const first = 1 + lastIndexWhere(length, (index) => tradingDayIndex(time[index]!) < day)
  return first < length && time[first]! < bar.time ? prevClose[first] : bar.prevClose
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

/**
 * The exchange rounds a limit to a price that can be quoted. Adjusted prices don't lie on such steps, so a close is
 * compared with the exact limit, and may be half a step away. Back-adjusted, the step has grown with the prices. A limit in
 * the middle of two prices is rounded up.
 */
function flagOf(
  { limitPctForTime, decimals }: LimitRule,
  time: number,
  close: number,
  reference: number,
  adjustmentFactor: number | undefined,
): LimitFlag | undefined {
  const pct = limitPctForTime(time)
  if (!(reference > 0 && pct > 0)) return undefined
  const step = (adjustmentFactor || 1) / 10 ** decimals
  const stepsAbove = (price: number) => (close - price) / step
  if (stepsAbove(reference * (1 + pct)) > TIE_SLACK - 0.5) return 'up'
  return stepsAbove(reference * (1 - pct)) < 0.5 + TIE_SLACK ? 'down' : undefined
}
