/*
 * Turns the votes of several indicators into one state, bull, bear or mixed, and keeps the
 * defaults for the indicators that take part. `buildDefaultMountedIndicators` makes the starting
 * configuration from the definitions. `resonanceStateOf` weighs a tally against the threshold. Two
 * helpers detect change: one compares snapshots by value, the other reduces a configuration to a
 * text that can be compared.
 */
import { listResonanceRuleTypes, type ResonanceIndicatorType } from './resonanceDefinitions.ts'
import { DEFAULT_RESONANCE_THRESHOLD } from './resonanceThreshold.ts'

export type ResonanceVote = 'long' | 'short' | 'neutral'
export type ResonanceState = 'bull' | 'bear' | 'mixed'
export type RuleOverrides = Readonly<Record<string, number>>

export interface MountedResonanceIndicator {
  /**
   * A plain string, so it may name an indicator that has no vote. `isResonanceIndicatorType`
   * narrows it.
   */
  type: string
  enabled: boolean
  ruleOverrides?: RuleOverrides
}

/** The tally of one bar. */
export interface ResonanceBarVote {
  state: ResonanceState
  longVotes: number
  shortVotes: number
  neutralVotes: number
  totalEnabledIndicators: number
}

/** The tally of the last bar, with what it was voted on. */
export interface ResonanceSnapshot extends ResonanceBarVote {
  threshold: number
  votes: { type: string; bias: ResonanceVote }[]
  algorithmVersion?: string
  sampleSize?: number
  dataStart?: number
  dataEnd?: number
  productIdentityKey?: string
  timeframe?: string
}

export const RESONANCE_DAILY_LOOKBACK_BARS = 300
export const DEFAULT_ENABLED_RESONANCE_TYPES: readonly ResonanceIndicatorType[] = ['MA', 'MACD', 'RSI']

/** A newly mounted indicator starts with these. They are stricter than the defaults of its definition. */
export const DEFAULT_RESONANCE_RULE_OVERRIDES: Partial<Record<ResonanceIndicatorType, RuleOverrides>> = {
  MACD: { confirmBars: 2 },
  RSI: { longThreshold: 55, shortThreshold: 45 },
  MFI: { longThreshold: 55, shortThreshold: 45 },
  BOLL: { minDeviation: 0.005 },
  DMI: { adxThreshold: 25 },
  BIAS: { longThreshold: 3, shortThreshold: -3 },
  AROON: { minDelta: 30 },
  CMF: { longThreshold: 0.05, shortThreshold: -0.05 },
  VWAP: { minDeviation: 0.002 },
  VWMA: { minDeviation: 0.002 },
}

/**
 * Its state is what `resonanceStateOf` gives for no votes at all. The object and its `votes` list
 * are shared by all who use it, and `Readonly` does not cover the list's contents, so replace the
 * snapshot instead of filling it.
 */
export const EMPTY_RESONANCE_SNAPSHOT: Readonly<ResonanceSnapshot> = {
  state: 'mixed',
  longVotes: 0,
  shortVotes: 0,
  neutralVotes: 0,
  totalEnabledIndicators: 0,
  threshold: DEFAULT_RESONANCE_THRESHOLD,
  votes: [],
}

/**
 * The snapshot fields that `===` can compare. `votes` is left out because it is a list and is
 * compared entry by entry. A new snapshot field must be added here, or a change in it alone goes
 * unnoticed.
 */
const PLAIN_FIELDS = [
  'state',
  'longVotes',
  'shortVotes',
  'neutralVotes',
  'totalEnabledIndicators',
  'threshold',
  'algorithmVersion',
  'sampleSize',
  'dataStart',
  'dataEnd',
  'productIdentityKey',
  'timeframe',
] as const

export function buildDefaultMountedIndicators(): MountedResonanceIndicator[] {
  return listResonanceRuleTypes().map((type) => {
    const overrides = DEFAULT_RESONANCE_RULE_OVERRIDES[type]
    const enabled = DEFAULT_ENABLED_RESONANCE_TYPES.includes(type)
    // The overrides are copied, so that editing a mounted indicator leaves the shared defaults
    // alone. MACD starts enabled with `confirmBars` 2; MA is enabled too but gets no
    // `ruleOverrides` key at all.
    return { type, enabled, ...(overrides && { ruleOverrides: { ...overrides } }) }
  })
}

/** At a threshold of one half both sides can reach it; that is "mixed" too. */
export function resonanceStateOf(
  longVotes: number,
  shortVotes: number,
  total: number,
  threshold: number,
): ResonanceState {
  // The share is taken of `total`, so votes for neither side hold both shares down. With 3 long
  // and 1 short of 5 at 0.6, 0.6 reaches the threshold and 0.2 does not: "bull". A total of 0
  // without votes gives NaN, which reaches no threshold, hence "mixed".
  const isBull = longVotes / total >= threshold
  const isBear = shortVotes / total >= threshold
  if (isBull === isBear) return 'mixed'
  return isBull ? 'bull' : 'bear'
}

export function isSameResonanceSnapshot(a: ResonanceSnapshot | null | undefined, b: ResonanceSnapshot): boolean {
  // The equal lengths checked here are what makes the index into `b.votes` below valid.
  if (!a || PLAIN_FIELDS.some((field) => a[field] !== b[field]) || a.votes.length !== b.votes.length) return false
  // The order counts: the same votes in another order are a different snapshot.
  return a.votes.every(({ type, bias }, i) => type === b.votes[i]!.type && bias === b.votes[i]!.bias)
}

/** Returns a text that is the same for configurations that differ only in the order of entries or keys. */
export function resonanceConfigSignature(threshold: number, mounted: readonly MountedResonanceIndicator[]): string {
  // `toSorted` leaves the caller's list as it is.
  const mountedIndicators = mounted
    .toSorted((a, b) => compareTexts(a.type, b.type))
    .map(({ type, enabled, ruleOverrides }) => {
      const entries = Object.entries(ruleOverrides ?? {}).sort(([a], [b]) => compareTexts(a, b))
      // Absent overrides become null and stay distinct from an empty object. Only these three
      // fields enter the text, and a disabled indicator counts as well.
      return { type, enabled, ruleOverrides: ruleOverrides ? Object.fromEntries(entries) : null }
    })
  return JSON.stringify({ threshold, mountedIndicators })
}

function compareTexts(a: string, b: string): number {
  // Compares by code units, not by locale, so the signature does not depend on the language of the
  // machine.
  return Number(a > b) - Number(a < b)
}
