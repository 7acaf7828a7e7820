/*
 * Turns calculated indicator series into a long, short or neutral vote for each bar. The table
 * picks a rule by indicator, `voteEach` walks the bars, and `voteOf` judges how far one value
 * leads another. Gaps travel this path as NaN: `at` puts it in, subtraction passes it on, and each
 * comparison with it fails, which ends in a neutral vote.
 */
import type { ResonanceVote, RuleOverrides } from '#packages/core/analysis/resonance.ts'
import { resonanceParamOf, type ResonanceIndicatorType } from '#packages/core/analysis/resonanceDefinitions.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

type Series = IndicatorResult['values']

/** Returns one vote for each bar. A missing series or an empty value votes "neutral". */
type VoteRule = (series: Series, bars: BarColumns, overrides?: RuleOverrides) => ResonanceVote[]

export const RESONANCE_VOTE_RULES: Record<ResonanceIndicatorType, VoteRule> = {
  MA: voteByAverages,
  MACD: voteByMacd,
  BOLL: createDeviationVoteRule('BOLL', 'middle'),
  SAR: ({ sar }, bars) => voteEach(bars, (i) => voteOf(bars.close[i]! - at(sar, i))),
  SUPERTREND: ({ direction }, bars) => voteEach(bars, (i) => voteOf(at(direction, i))),
  ICHIMOKU: ({ tenkan, kijun }, bars) => voteEach(bars, (i) => voteOf(at(tenkan, i) - at(kijun, i))),
  VWAP: createDeviationVoteRule('VWAP', 'vwap'),
  VWMA: createDeviationVoteRule('VWMA', 'vwma'),
  RSI: createThresholdVoteRule('RSI', 'rsi'),
  // Both k and j must lie on the same side of d. With k 60, d 55 and j 50 the two votes differ, so
  // the bar is neutral.
  KDJ: ({ k, d, j }, bars) => voteEach(bars, (i) => agreed(voteOf(at(k, i) - at(d, i)), voteOf(at(j, i) - at(d, i)))),
  CCI: createThresholdVoteRule('CCI', 'cci', 'overboughtLevel', 'oversoldLevel'),
  BIAS: createThresholdVoteRule('BIAS', 'bias'),
  TRIX: createThresholdVoteRule('TRIX', 'trix'),
  SROC: createThresholdVoteRule('SROC', 'sroc'),
  DMI({ pdi, mdi, adx }, bars, overrides) {
    const threshold = settingOf('DMI', 'adxThreshold', overrides)
    return voteEach(bars, (i) => (at(adx, i) > threshold ? voteOf(at(pdi, i) - at(mdi, i)) : 'neutral'))
  },
  AROON({ aroonUp, aroonDown }, bars, overrides) {
    const minDelta = settingOf('AROON', 'minDelta', overrides)
    return voteEach(bars, (i) => voteOf(at(aroonUp, i) - at(aroonDown, i), minDelta))
  },
  OBV({ obv }, bars, overrides) {
    const lookback = barCountOf('OBV', 'lookback', overrides)
    // For the first `lookback` bars the earlier index is negative, so `at` gives NaN and the vote
    // is neutral.
    return voteEach(bars, (i) => voteOf(at(obv, i) - at(obv, i - lookback)))
  },
  MFI: createThresholdVoteRule('MFI', 'mfi'),
  CMF: createThresholdVoteRule('CMF', 'cmf'),
}

/** Returns the period that an override asks for. The calculator and the rule must round it alike. */
export function maPeriodOf(override: unknown): number | undefined {
  // An override of 0.3 rounds to 0 and is raised to 1. Zero, negatives and non-numbers give
  // undefined, so the caller can fall back.
  return isFiniteNumber(override) && override > 0 ? Math.max(1, Math.round(override)) : undefined
}

function voteByAverages(series: Series, bars: BarColumns, overrides?: RuleOverrides): ResonanceVote[] {
  const periods = Object.keys(series).flatMap((key) => (/^ma\d+$/.test(key) ? Number(key.slice(2)) : []))
  const fastPeriod = maPeriodOf(overrides?.['fastPeriod']) ?? Math.min(...periods)
  const slowPeriod = maPeriodOf(overrides?.['slowPeriod']) ?? Math.max(...periods)
  // With ma5, ma10 and ma20 and no overrides this compares ma5 with ma20. A single average, none
  // at all, or periods in the wrong order fail the test; both series are then undefined and the
  // bars vote neutral.
  const [fast, slow] = fastPeriod < slowPeriod ? [series[`ma${fastPeriod}`], series[`ma${slowPeriod}`]] : []
  return voteEach(bars, (i) => voteOf(at(fast, i) - at(slow, i)))
}

function voteByMacd({ dif, dea, histogram }: Series, bars: BarColumns, overrides?: RuleOverrides): ResonanceVote[] {
  const confirmBars = barCountOf('MACD', 'confirmBars', overrides)
  const rawVotes = voteEach(bars, (i) => agreed(voteOf(at(dif, i) - at(dea, i)), voteOf(at(histogram, i))))
  let runLength = 0
  return rawVotes.map((vote, i) => {
    // The first bar has no predecessor, so its run starts at 1. With confirmBars 3, four long
    // votes in a row come out as neutral, neutral, long, long.
    runLength = vote === rawVotes[i - 1] ? runLength + 1 : 1
    return runLength >= confirmBars ? vote : 'neutral'
  })
}

function createThresholdVoteRule(
  type: ResonanceIndicatorType,
  valueKey: string,
  longOverrideKey = 'longThreshold',
  shortOverrideKey = 'shortThreshold',
): VoteRule {
  return ({ [valueKey]: values }, bars, overrides) => {
    const longThreshold = settingOf(type, longOverrideKey, overrides)
    const shortThreshold = settingOf(type, shortOverrideKey, overrides)
    return voteEach(bars, (i) => {
      if (at(values, i) > longThreshold) return 'long'
      return at(values, i) < shortThreshold ? 'short' : 'neutral'
    })
  }
}

/** The close votes when it stands further from the line than a share of the line's value. */
function createDeviationVoteRule(type: ResonanceIndicatorType, valueKey: string): VoteRule {
  return ({ [valueKey]: line }, bars, overrides) => {
    const minDeviation = settingOf(type, 'minDeviation', overrides)
    // With a line at 200 and a minDeviation of 0.01 the margin is 2: a close of 202 stays neutral,
    // 203 votes long.
    return voteEach(bars, (i) => voteOf(bars.close[i]! - at(line, i), minDeviation * Math.abs(at(line, i))))
  }
}

function settingOf(type: ResonanceIndicatorType, key: string, overrides: RuleOverrides | undefined): number {
  const override = overrides?.[key]
  return isFiniteNumber(override) ? override : resonanceParamOf(type, key).default
}

function barCountOf(type: ResonanceIndicatorType, key: string, overrides: RuleOverrides | undefined): number {
  const { min, max } = resonanceParamOf(type, key)
  // The result serves as an index offset or a run length, so it has to be whole: a fractional
  // index would find no entry.
  return clamp(Math.round(settingOf(type, key, overrides)), min, max)
}

function voteEach({ length }: BarColumns, voteAt: (index: number) => ResonanceVote): ResonanceVote[] {
  return Array.from({ length }, (_, i) => voteAt(i))
}

function voteOf(lead: number, margin = 0): ResonanceVote {
  // The negation catches NaN in the lead or the margin. Testing for `<=` instead would let NaN
  // through, and the last line would call it short.
  if (!(Math.abs(lead) > Math.max(0, margin))) return 'neutral'
  return lead > 0 ? 'long' : 'short'
}

function agreed(a: ResonanceVote, b: ResonanceVote): ResonanceVote {
  return a === b ? a : 'neutral'
}

function at(values: Series[string] | undefined, index: number): number {
  // An empty entry must become NaN, because null counts as 0 in a subtraction: a close of 100
  // minus null would vote long.
  return values?.[index] ?? NaN
}
