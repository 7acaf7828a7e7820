// The price levels whose breach cancels a signal.
import type { ChanLunContext } from '#analysis/chanlun/ChanLunContext.ts'
import type {
  ChanLunEvidence,
  ChanLunInvalidationRule,
  ChanLunSignal,
} from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import { isBeyond } from '#analysis/chanlun/structure/movements.ts'
import type { Side } from './sides.ts'

const BUFFER_RATIO = 0.001
const SIGNIFICANT_DIGITS = 12
const DEFAULT_WINDOW_BARS = 240
/**
 * The match is case-sensitive and has to be: `1m` gets 480 bars, `1M` gets 60.
 */
const WINDOWS = [
  { bars: 480, timeframes: ['1m'] },
  { bars: 180, timeframes: ['60m', '1h', '2h', '4h', '6h', '8h', '12h'] },
  { bars: 120, timeframes: ['1D', '1d'] },
  { bars: 60, timeframes: ['1W', '1M', '1w', '1mo', 'intraday', 'call_auction'] },
]
const LEVEL_TEXTS = {
  divergence: { buy: '跌破背驰低点', sell: '突破背驰高点' },
  first: { buy: '跌破一类向上转折低点', sell: '突破一类向下转折高点' },
  second: { buy: '跌破二类向上转折低点', sell: '突破二类向下转折高点' },
  leavingEdge: { buy: '跌破中枢下沿', sell: '突破中枢上沿' },
  turningEdge: { buy: '跌破中枢上沿', sell: '突破中枢下沿' },
  leavingBi: { buy: '跌破离开笔低点', sell: '突破离开笔高点' },
  pullback: { buy: '跌破回调笔低点', sell: '突破反弹笔高点' },
  guard: { buy: '跌破中枢上沿容差位', sell: '突破中枢下沿容差位' },
  segmentGuard: { buy: '跌破段中枢上沿容差位', sell: '突破段中枢下沿容差位' },
}

/**
 * Twelve digits hide binary rounding: 0.1 + 0.2 prints as 0.3.
 */
const numberFormat = new Intl.NumberFormat('en-US', {
  useGrouping: false,
  maximumSignificantDigits: SIGNIFICANT_DIGITS,
})

type InvalidationLevel = [name: keyof typeof LEVEL_TEXTS, price: number]

export type Invalidation = Pick<ChanLunEvidence, 'invalidation' | 'invalidationRules'>

/**
 * Both lists are mapped from the same `levels` in the same order, so the text at a position
 * describes the rule at that position.
 */
export function invalidationAt(side: Side, ...levels: InvalidationLevel[]): Invalidation {
  const operator = side.name === 'buy' ? 'below' : 'above'
  return {
    invalidation: levels.map(([name, price]) => `${LEVEL_TEXTS[name][side.name]}(${formatChanLunNumber(price)})`),
    invalidationRules: levels.map(([, price]) => ({ field: 'close', operator, price, bufferRatio: BUFFER_RATIO })),
  }
}

/**
 * Returns the levels that a point at this price has not broken by itself. The others say nothing about it, and would void
 * it within a few bars.
 */
export function levelsStillHeld(side: Side, pointPrice: number, ...levels: InvalidationLevel[]): InvalidationLevel[] {
  // The comparison is strict, so a point that stands exactly on a level keeps it. A buy at 60
  // keeps a level of 60 and loses one of 61.
  return levels.filter(([, price]) => !isBeyond(pointPrice, price, side.leaving))
}

export function formatChanLunNumber(value: number): string {
  return Number.isFinite(value) ? numberFormat.format(value) : '—'
}

export function markInvalidatedSignals({ candles, barCount, params }: ChanLunContext, points: ChanLunSignal[]): void {
  const windowBars = chanLunInvalidationWindow(params.timeframe)
  for (const point of points) {
    // The window is cut at the last bar, so a point near the end is judged on the bars there are.
    // The point's own bar is not tested.
    const last = Math.min(point.index + windowBars, barCount - 1)
    // The earliest breach among the rules wins. An unbroken rule stops at `last + 1`, and a point
    // without rules keeps `Infinity`; the check against `last` drops both.
    let index = Infinity
    for (const rule of point.explain.invalidationRules) {
      let i = point.index + 1
      while (i <= last && !isInvalidationBreached(rule, candles.close[i]!)) i++
      index = Math.min(index, i)
    }
    if (index > last) continue
    point.invalidated = true
    point.invalidatedAt = { price: candles.close[index]!, index, time: candles.time[index]! }
  }
}

function isInvalidationBreached({ operator, price, bufferRatio }: ChanLunInvalidationRule, close: number): boolean {
  // A buy level of 60 has a buffer of 0.06 and breaks at a close of 59.94 or lower. The absolute
  // value keeps the buffer on the far side of a negative level too.
  const buffer = Math.abs(price) * bufferRatio
  return operator === 'below' ? close <= price - buffer : close >= price + buffer
}

function chanLunInvalidationWindow(timeframe = ''): number {
  // Searching lists instead of looking up an object key lets a name such as `constructor` fall
  // through to the default.
  return WINDOWS.find(({ timeframes }) => timeframes.includes(timeframe))?.bars ?? DEFAULT_WINDOW_BARS
}
