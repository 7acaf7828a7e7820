/*
 * Lets a set of indicators vote long, short or neutral on each bar and turns the votes into a
 * state per bar. `computeResonanceValues` comes first and calculates what the voters need;
 * `computeResonanceVotes` applies the vote rules to those values and counts;
 * `summarizeResonanceVotes` reduces the result to the last bar. The first two choose their voters
 * through `votersOf`, so they agree on who takes part. Nothing is kept between calls.
 */
import {
  EMPTY_RESONANCE_SNAPSHOT,
  resonanceStateOf,
  type MountedResonanceIndicator,
  type ResonanceBarVote,
  type ResonanceSnapshot,
  type RuleOverrides,
} from '#packages/core/analysis/resonance.ts'
import { clampResonanceThreshold } from '#packages/core/analysis/resonanceThreshold.ts'
import { isResonanceIndicatorType } from '#packages/core/analysis/resonanceDefinitions.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import type { IndicatorResult, IndicatorValues } from '#packages/core/indicators/IndicatorResult.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { maPeriodOf, RESONANCE_VOTE_RULES } from './voteRules.ts'

export interface ResonanceConfig {
  enabled: boolean
  threshold: number
  mountedIndicators: readonly MountedResonanceIndicator[]
}

export interface ResonanceVotes {
  bars: ResonanceBarVote[]
  /** How each indicator voted on the last bar, in the mounted order. */
  lastVotesDetail: ResonanceSnapshot['votes']
}

interface ResonanceInput {
  config: ResonanceConfig
  candles: BarColumns
  indicatorValues: IndicatorValues
}

const log = createLogger('Resonance')

/** Computes what the voters need, with the calculator that the caller brings. An indicator that fails votes neutral. */
export function computeResonanceValues(
  config: ResonanceConfig,
  calculate: (type: string, params: IndicatorParams) => IndicatorResult,
): IndicatorValues {
  const values: IndicatorValues = {}
  for (const { type, ruleOverrides } of votersOf(config)) {
    // Each indicator is tried on its own, so a failure leaves the others intact. The failed type
    // gets no entry, and the count later reads an empty object for it.
    try {
      values[type] = calculate(type, expandMaPeriodsForResonance(type, ruleOverrides)).values
    } catch (error) {
      log.warn('共振面板指标计算失败，跳过', { type, error })
    }
  }
  return values
}

/** Lets every enabled indicator vote on every bar, and counts the votes. */
export function computeResonanceVotes({ config, candles, indicatorValues }: ResonanceInput): ResonanceVotes {
  const voters = votersOf(config)
  // Past this point there is a last bar, which the details at the end rely on.
  if (voters.length === 0 || candles.length === 0) return { bars: [], lastVotesDetail: [] }
  const threshold = clampResonanceThreshold(config.threshold)
  // Neutral voters stay in the total, so abstentions and failed indicators make it harder to reach
  // the threshold.
  const total = voters.length
  // One list of votes per voter, with an entry for each bar and in the order of `voters`. The
  // details below match the two by index.
  const ballots = voters.map(({ type, ruleOverrides }) =>
    RESONANCE_VOTE_RULES[type](indicatorValues[type] ?? {}, candles, ruleOverrides),
  )
  const bars = Array.from({ length: candles.length }, (_, i): ResonanceBarVote => {
    let longVotes = 0
    let shortVotes = 0
    for (const votes of ballots) {
      if (votes[i] === 'long') longVotes++
      else if (votes[i] === 'short') shortVotes++
    }
    const state = resonanceStateOf(longVotes, shortVotes, total, threshold)
    // Whatever is neither long nor short is neutral, so the three counts add up to the total.
    return { state, longVotes, shortVotes, neutralVotes: total - longVotes - shortVotes, totalEnabledIndicators: total }
  })
  return { bars, lastVotesDetail: voters.map(({ type }, i) => ({ type, bias: ballots[i]!.at(-1)! })) }
}

export function summarizeResonanceVotes(
  { bars, lastVotesDetail }: ResonanceVotes,
  threshold: number,
): ResonanceSnapshot {
  // There are no bars when nobody votes or there are no candles; the empty snapshot then supplies
  // the tally.
  const tally = bars.at(-1) ?? EMPTY_RESONANCE_SNAPSHOT
  return { ...tally, threshold: clampResonanceThreshold(threshold), votes: lastVotesDetail }
}

/** Adds the periods that the vote compares to those that the moving averages are computed for. */
export function expandMaPeriodsForResonance(
  type: string,
  overrides: RuleOverrides | undefined,
  params: IndicatorParams = {},
): IndicatorParams {
  // A period that is not set or not usable yields nothing and drops out of the list.
  const wanted = ['fastPeriod', 'slowPeriod'].flatMap((key) => maPeriodOf(overrides?.[key]) ?? [])
  if (type !== 'MA' || wanted.length === 0) return params
  const { periods } = params
  // Periods may be a list or a single number. Anything else falls back to the defaults, so that
  // the wanted periods are added to the usual ones and do not replace them.
  const given = Array.isArray(periods) || isPeriod(periods) ? periods : getIndicatorMeta('MA')!.defaultParams['periods']
  // Periods of 5, 10 and 20 with 8 and 20 wanted become 5, 8, 10 and 20. The comparator is needed
  // because a plain sort orders numbers as text, with 10 before 5. The given `params` stay
  // unchanged.
  return { ...params, periods: [...new Set([...[given].flat().filter(isPeriod), ...wanted])].sort((a, b) => a - b) }
}

function isPeriod(value: unknown): value is number {
  return isFiniteNumber(value) && value > 0
}

function votersOf({ enabled, mountedIndicators }: ResonanceConfig) {
  // The switch of the whole panel, the one of the indicator and a known type must all hold. The
  // type check also makes the lookup in the vote rules valid.
  return mountedIndicators.flatMap(({ type, ruleOverrides, enabled: isOn }) =>
    enabled && isOn && isResonanceIndicatorType(type) ? { type, ruleOverrides } : [],
  )
}
