/*
 * Checks the resonance votes from the computed indicators to the tally on each bar. The `vote`
 * helper runs both steps, values first and then votes, with the real indicator engine on one
 * shared set of generated bars. The tests cover the default indicators, the threshold and ties,
 * and the periods of the moving averages.
 */
import { expect, test } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { buildDefaultMountedIndicators, type MountedResonanceIndicator } from '#packages/core/analysis/resonance.ts'
import { RESONANCE_INDICATOR_DEFINITIONS } from '#packages/core/analysis/resonanceDefinitions.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { computeResonanceValues, computeResonanceVotes } from './computeResonanceVotes.ts'

const BARS = toBarColumns(generateBars({ count: 1000, price: 120, volatility: 0.02 }))
/**
 * An RSI lies between 0 and 100, so it is above -1 on every bar where it has a value. This gives a
 * voter whose side is known.
 */
const LONG = { type: 'RSI', enabled: true, ruleOverrides: { longThreshold: -1 } }
/**
 * An MFI cannot reach 101, so it stays below both thresholds and votes short.
 */
const SHORT = { type: 'MFI', enabled: true, ruleOverrides: { longThreshold: 101, shortThreshold: 101 } }

function vote(mountedIndicators: MountedResonanceIndicator[], threshold = 0.7) {
  const config = { enabled: true, threshold, mountedIndicators }
  const indicatorValues = computeResonanceValues(config, (type, params) =>
    indicatorEngine.calculate(type, BARS, params),
  )
  return computeResonanceVotes({ config, candles: BARS, indicatorValues })
}

test.each(buildDefaultMountedIndicators())('$type votes both ways, and mostly with the recent move', (mounted) => {
  const { bars } = vote([{ ...mounted, enabled: true }])
  const meanMoveBefore = (state: string) => {
    // Takes the move over the ten bars up to each bar of the state; bars without ten before them
    // are left out.
    const moves = bars.flatMap((bar, i) => (i >= 10 && bar.state === state ? BARS.close[i]! - BARS.close[i - 10]! : []))
    // If a state never occurs, 0 / 0 gives NaN and the comparison below fails. That is how the
    // test also proves that both sides are voted for.
    return moves.reduce((sum, move) => sum + move, 0) / moves.length
  }
  expect(meanMoveBefore('bull')).toBeGreaterThan(meanMoveBefore('bear'))
})

// Two of three votes are 0.67, which passes 0.6 but not 0.7. In the last case the disabled voter
// and the unknown type must not count, or one short vote would miss a threshold of 1. The name
// `constructor` exists on every plain object, so a careless lookup would accept it.
test.each([
  { voters: [LONG, LONG, SHORT], threshold: 0.6, state: 'bull' },
  { voters: [LONG, LONG, SHORT], threshold: 0.7, state: 'mixed' },
  { voters: [LONG, SHORT], threshold: 0.5, state: 'mixed' },
  { voters: [SHORT, { ...LONG, enabled: false }, { type: 'constructor', enabled: true }], threshold: 1, state: 'bear' },
])('the tally at a threshold of $threshold is $state', ({ voters, threshold, state }) => {
  expect(vote(voters, threshold).bars.at(-1)!.state).toBe(state)
})

test('a period that is not whole votes as the nearest whole one', () => {
  const withFast = (fastPeriod: number) => vote([{ type: 'MA', enabled: true, ruleOverrides: { fastPeriod } }]).bars
  expect(withFast(7.6)).toEqual(withFast(8))
  // Two results that are both undecided would be equal too, so the last bar must have taken a
  // side.
  expect(withFast(7.6).at(-1)!.state).not.toBe('mixed')
})

test('the periods that the settings show are the ones that vote', () => {
  const { overridableParams = [] } = RESONANCE_INDICATOR_DEFINITIONS.find(({ type }) => type === 'MA')!
  const shown = Object.fromEntries(overridableParams.map((param) => [param.key, param.default]))
  const bars = (ruleOverrides?: Record<string, number>) => vote([{ type: 'MA', enabled: true, ruleOverrides }]).bars
  expect(bars(shown)).toEqual(bars())
})
