/*
 * Walks through the bars once and asks at each one whether a candle shape ends there. A shape
 * counts only if it stands at the low of a decline or the high of an advance, and the closes after
 * it then decide its state. Bearish signals are found by running the bullish tests on mirrored
 * prices, so shapes and follow-up are written for one direction only. The signals found so far
 * limit how many bars the next one may use.
 */
import { SCAN } from '#analysis/patterns/scan/options.ts'
import { mirrorContext, type ScanContext } from '#analysis/patterns/scan/ScanContext.ts'
import type { CandleSignal, PatternScale } from '#packages/core/analysis/patterns.ts'
import type { CandleContext } from '#packages/core/analysis/patternVocabulary.ts'
import { highestIn, lowestIn } from '#packages/core/indicators/series/spans.ts'
import { CANDLE_SHAPES, measureBar, type Bar } from './candleShapes.ts'
import { CANDLE_SCALES, RESOLUTION_BARS, type CandleScale } from './options.ts'

/** Returns the signals in the order of their bars. No two share a bar, and each stands at the end of a move. */
export function scanCandles(normal: ScanContext, scale: PatternScale): CandleSignal[] {
  const mirrored = mirrorContext(normal)
  const signals: CandleSignal[] = []
  for (let last = SCAN.minBars - 1; last < normal.length; last++) {
    // After a signal that ended at bar 40, bar 42 has two free bars, so a shape of three bars is
    // skipped there. Before the first signal, -1 makes all bars up to `last` free.
    const freeBars = last - (signals.at(-1)?.endIndex ?? -1)
    const signal = signalAt(normal, mirrored, last, freeBars, CANDLE_SCALES[scale])
    if (signal) signals.push(signal)
  }
  return signals
}

function signalAt(
  normal: ScanContext,
  mirrored: ScanContext,
  last: number,
  freeBars: number,
  scale: CandleScale,
): CandleSignal | undefined {
  // Indexed by age: element 0 is the bar at `last`, element 2 the one two bars earlier.
  const measure = (view: ScanContext) => [0, 1, 2].map((age) => measureBar(view, last - age)) as [Bar, Bar, Bar]
  const sides = [
    { direction: 'bullish', context: 'after_decline', view: normal, bars: measure(normal) },
    { direction: 'bearish', context: 'after_advance', view: mirrored, bars: measure(mirrored) },
  ] as const
  // The first match wins, so the order of `CANDLE_SHAPES` decides which shape is reported when
  // several end at the same bar.
  for (const shape of CANDLE_SHAPES) {
    if (shape.barCount > freeBars) continue
    const first = last - shape.barCount + 1
    for (const { direction, context, view, bars } of sides) {
      // The context is read from the normal prices for both sides. A bullish shape after an
      // advance is therefore passed over, and the search goes on.
      if (!shape.matches(bars, normal.atr[last - 1]!) || contextOf(normal, first, last, scale) !== context) continue
      const pattern = shape[direction]
      const times = [...normal.time.subarray(first, last + 1)]
      const id = `${pattern}:${normal.time[last]}`
      // `resolve` gets the view in which the shape matched, so a bearish signal is followed in
      // mirrored prices, where it is bullish.
      return { id, pattern, direction, bars: times, context, ...resolve(view, first, last), endIndex: last }
    }
  }
  return undefined
}

function contextOf(bars: ScanContext, first: number, last: number, scale: CandleScale): CandleContext | undefined {
  const { high, low } = bars
  // With fewer bars than this before the signal, the swing cannot be judged.
  if (first < scale.swingLookback) return undefined
  const swingStart = last - scale.swingLookback + 1
  const trendStart = first - scale.trendLookback
  const open = bars.open[first]!
  // The ATR is taken from the bar before the signal, so the signal's own bars do not raise the bar
  // it has to clear.
  const move = scale.swingMoveATR * bars.atr[first - 1]!
  // Equal lows count as lowest. For a signal on bars 20 to 22 and a lookback of 8, bars 15 to 19
  // are compared.
  const isLowest = lowestIn(low, first, last) <= lowestIn(low, swingStart, first - 1)
  if (isLowest && highestIn(high, trendStart, first - 1) - open >= move) return 'after_decline'
  const isHighest = highestIn(high, first, last) >= highestIn(high, swingStart, first - 1)
  return isHighest && open - lowestIn(low, trendStart, first - 1) >= move ? 'after_advance' : undefined
}

/** Follows a signal that is bullish in these prices. */
function resolve(
  bars: ScanContext,
  first: number,
  last: number,
): Pick<CandleSignal, 'state' | 'confirmedAt' | 'resolvedAt'> {
  // The low of the whole signal, but only the top of its last bar, bound the closes that follow.
  // Wicks beyond either do not count.
  const floor = lowestIn(bars.low, first, last)
  const { top } = measureBar(bars, last)
  for (let i = last + 1; i < bars.length; i++) {
    const time = bars.time[i]!
    if (bars.close[i]! < floor) return { state: 'failed', confirmedAt: 0, resolvedAt: time }
    if (bars.close[i]! > top) return { state: 'confirmed', confirmedAt: time, resolvedAt: 0 }
    // Checked after the closes, so the third bar can still confirm or refute the signal. With
    // fewer bars after it and no decision, it stays pending.
    if (i === last + RESOLUTION_BARS) return { state: 'expired', confirmedAt: 0, resolvedAt: time }
  }
  return { state: 'pending', confirmedAt: 0, resolvedAt: 0 }
}
