/*
 * Defines candlestick shapes as tests on the measures of up to three bars. Each test is written
 * for the bullish form alone, so the bearish one needs bars that are turned upside down before
 * they are measured. Sizes are compared with the ATR or with other parts of the bars, which lets
 * the same limits serve any price level. Since the list is in order of precedence, a new shape's
 * place decides which one wins when several match.
 */
import type { CandlePatternId } from '#packages/core/analysis/patternVocabulary.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

/** The measures of one bar. */
export type Bar = ReturnType<typeof measureBar>

/**
 * `matches` takes three bars whatever `barCount` says, and the shorter shapes ignore the older
 * ones.
 */
interface CandleShape {
  barCount: number
  /** The signal after a decline, and the signal whose mirror image this shape is, after an advance. */
  bullish: CandlePatternId
  bearish: CandlePatternId
  /** The bars are newest first, and `atr` is that of the bar before the newest. */
  matches(bars: [Bar, Bar, Bar], atr: number): boolean
}

/** The shapes, in order of precedence. */
export const CANDLE_SHAPES: CandleShape[] = [
  {
    barCount: 3,
    bullish: 'morning_star',
    bearish: 'evening_star',
    // With an ATR of 10 and a first bar from 100 to 90, the star's body may be 3 at most and its
    // top may not pass 90.5. The third bar must gain 6 and close at 95 or higher.
    matches: ([third, star, first], atr) =>
      -first.gain >= 0.8 * atr &&
      star.body <= Math.min(0.3 * first.body, 0.35 * atr) &&
      star.top <= Math.min(first.close, third.open) + 0.05 * atr &&
      third.gain >= 0.6 * atr &&
      third.close >= first.middle,
  },
  {
    barCount: 3,
    bullish: 'three_white_soldiers',
    bearish: 'three_black_crows',
    // The oldest bar is `bars[2]`, so the pairs run from old to new.
    matches: (bars, atr) =>
      bars.every(({ gain, upper, range }) => gain >= 0.5 * atr && upper <= 0.35 * range) &&
      marchesOn(bars[2], bars[1], atr) &&
      marchesOn(bars[1], bars[0], atr),
  },
  {
    barCount: 2,
    bullish: 'bullish_engulfing',
    bearish: 'bearish_engulfing',
    // With an ATR of 10 and a first bar from 100 to 95, the second must gain 8, open at 95 or
    // lower and close at 100 or higher.
    matches: ([second, first], atr) =>
      -first.gain >= 0.3 * atr &&
      second.gain >= Math.max(0.8 * atr, 1.2 * first.body) &&
      second.open <= first.close &&
      second.close >= first.open,
  },
  {
    barCount: 2,
    bullish: 'piercing_line',
    bearish: 'dark_cloud_cover',
    // The close must stay below the first open. From there on the first body would be engulfed.
    matches: ([second, first], atr) =>
      -first.gain >= 0.8 * atr && second.open < first.close && second.close > first.middle && second.close < first.open,
  },
  {
    barCount: 2,
    bullish: 'bullish_harami',
    bearish: 'bearish_harami',
    // Only the size and place of the second body count, so it may rise or fall.
    matches: ([second, first], atr) =>
      -first.gain >= 1.2 * atr &&
      second.body <= 0.5 * first.body &&
      second.top <= first.top &&
      second.bottom >= first.bottom,
  },
  {
    barCount: 1,
    bullish: 'hammer',
    bearish: 'shooting_star',
    matches: ([bar], atr) => isPin(bar, bar.lower, bar.upper, atr),
  },
  {
    barCount: 1,
    bullish: 'inverted_hammer',
    bearish: 'hanging_man',
    // The same test as for the hammer with the shadows swapped.
    matches: ([bar], atr) => isPin(bar, bar.upper, bar.lower, atr),
  },
  {
    barCount: 1,
    bullish: 'doji_bottom',
    bearish: 'doji_top',
    // Both shadows need a fifth of the range, while a pin allows its short one a tenth, so no bar
    // is both.
    matches: ([{ range, body, upper, lower }], atr) =>
      range >= 0.8 * atr && body <= 0.08 * range && Math.min(upper, lower) >= 0.2 * range,
  },
]

/**
 * `gain` is signed and `body` is not. The shapes use `-gain` to demand a falling bar.
 */
export function measureBar(bars: BarColumns, index: number) {
  const open = bars.open[index]!
  const close = bars.close[index]!
  const top = Math.max(open, close)
  const bottom = Math.min(open, close)
  return {
    open,
    close,
    top,
    bottom,
    middle: (open + close) / 2,
    gain: close - open,
    body: top - bottom,
    upper: bars.high[index]! - top,
    lower: bottom - bars.low[index]!,
    range: bars.high[index]! - bars.low[index]!,
  }
}

/**
 * The bar opens within the body before it, or above its close by a tenth of the ATR at most, which
 * rules out larger gaps.
 */
function marchesOn(before: Bar, bar: Bar, atr: number): boolean {
  return bar.close > before.close && bar.open >= before.bottom && bar.open <= before.close + 0.1 * atr
}

/**
 * A range of 10 with a body of 2 needs a long shadow of at least 6 and a short one of at most 1.
 * The colour of the body does not matter, but a body of 2% of the range or less is refused.
 */
function isPin({ range, body }: Bar, longShadow: number, shortShadow: number, atr: number): boolean {
  return (
    range >= atr &&
    body > 0.02 * range &&
    longShadow >= Math.max(2.5 * body, 0.6 * range) &&
    shortShadow <= Math.min(0.1 * range, 0.5 * body)
  )
}
