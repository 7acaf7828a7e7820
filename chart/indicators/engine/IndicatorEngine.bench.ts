/*
 * Measures whether asking again for a known result costs the same for many bars as for few.
 */
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { computeCandleSignature } from './computeCandleSignature.ts'
import { indicatorEngine } from './IndicatorEngine.ts'
import { randomWalk } from './randomWalk.testing.ts'

function askAgain(barCount: number) {
  const bars = randomWalk(barCount)
  // Computed once, outside the returned function, because it would otherwise be part of the
  // measured time.
  const signature = computeCandleSignature(bars)
  return () => indicatorEngine.calculate('MACD', bars, { fast: 12, slow: 26, signal: 9 }, `bars${barCount}`, signature)
}

await compareSpeed({
  name: 'a cached result for 100,000 bars against one for 100, signature known',
  // The same, give or take the noise of a busy machine.
  goal: 1.2,
  subject: askAgain(100_000),
  baseline: askAgain(100),
})
