// Three ready levels of an indicator's main period: the shorter it is, the sooner and the more often it signals.
import { t } from '#app/i18n/i18n.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'

/**
 * The order matters: `nearestMacdTier` gives a tie to the earlier tier, and `tierOfPeriod`
 * searches from the end, where the limits are lowest.
 */
export const RISK_TIERS = ['conservative', 'balanced', 'aggressive'] as const
type RiskTier = (typeof RISK_TIERS)[number]

/**
 * Has no signal period, so applying a profile keeps the one in the record.
 */
const MACD_RISK_PROFILES: Record<RiskTier, { fast: number; slow: number }> = {
  conservative: { fast: 19, slow: 39 },
  balanced: { fast: 12, slow: 26 },
  aggressive: { fast: 8, slow: 17 },
}

/** The period that a tier sets, and the longest period that still counts as that tier. */
const PERIOD_RISK_PROFILES: Record<RiskTier, Record<'rsi' | 'other', { period: number; upTo: number }>> = {
  conservative: { rsi: { period: 21, upTo: Infinity }, other: { period: 40, upTo: Infinity } },
  balanced: { rsi: { period: 14, upTo: 18 }, other: { period: 20, upTo: 30 } },
  aggressive: { rsi: { period: 7, upTo: 9 }, other: { period: 10, upTo: 12 } },
}

/**
 * RSI and MACD are labelled by sensitivity, all other types by the length of their period.
 */
const LABEL_KEYS: Record<RiskTier, { sensitivity: string; period: string }> = {
  conservative: {
    sensitivity: 'chartUi.indicatorHooks.riskSensitivityConservative',
    period: 'chartUi.indicatorHooks.riskPeriodConservative',
  },
  balanced: {
    sensitivity: 'chartUi.indicatorHooks.riskSensitivityBalanced',
    period: 'chartUi.indicatorHooks.riskPeriodBalanced',
  },
  aggressive: {
    sensitivity: 'chartUi.indicatorHooks.riskSensitivityAggressive',
    period: 'chartUi.indicatorHooks.riskPeriodAggressive',
  },
}

/** Any other type would ignore what a profile sets. */
export function hasRiskProfiles(type: string): boolean {
  // MACD is named apart because its profile sets `fast` and `slow` instead of a period. A type
  // unknown to the catalogue yields undefined and so has no profiles.
  return type === 'MACD' || getIndicatorMeta(type)?.defaultParams['period'] !== undefined
}

/** Names the tier that the record is nearest to. */
export function detectRiskProfile(type: string, params: IndicatorParams): { riskTier: RiskTier; riskLabel: string } {
  const riskTier = type === 'MACD' ? nearestMacdTier(params) : tierOfPeriod(type, params)
  return { riskTier, riskLabel: riskProfileLabel(riskTier, type) }
}

/**
 * Returns a new record and leaves `params` as it was. For MACD a `period` is dropped, while other
 * types get theirs replaced.
 */
export function applyRiskProfile(type: string, tier: RiskTier, params: IndicatorParams): IndicatorParams {
  const { period: _period, ...others } = params
  if (type === 'MACD') return { ...others, ...MACD_RISK_PROFILES[tier] }
  return { ...params, period: periodProfile(type, tier).period }
}

export function riskProfileLabel(tier: RiskTier, type: string): string {
  return t(LABEL_KEYS[tier][type === 'RSI' || type === 'MACD' ? 'sensitivity' : 'period'])
}

function nearestMacdTier(params: IndicatorParams): RiskTier {
  // A missing value counts as balanced, so an empty record is at distance 0 from that tier.
  const { fast, slow } = { ...MACD_RISK_PROFILES.balanced, ...params }
  const distanceTo = (tier: RiskTier) =>
    Math.abs(fast - MACD_RISK_PROFILES[tier].fast) + Math.abs(slow - MACD_RISK_PROFILES[tier].slow)
  // Only a strictly smaller distance replaces the earlier tier. Fast 16 and slow 32 are 3 + 7 from
  // conservative and 4 + 6 from balanced, so conservative stays.
  return RISK_TIERS.reduce((nearest, tier) => (distanceTo(tier) < distanceTo(nearest) ? tier : nearest))
}

/**
 * Without a numeric period the answer is balanced.
 */
function tierOfPeriod(type: string, { period }: IndicatorParams): RiskTier {
  if (typeof period !== 'number') return 'balanced'
  // Goes from aggressive to conservative and takes the first tier whose limit holds the period.
  // Outside RSI, 12 is still aggressive, 13 to 30 are balanced, and 31 is conservative. The
  // fallback is reached only by NaN, which fails every comparison.
  return RISK_TIERS.findLast((tier) => period <= periodProfile(type, tier).upTo) ?? 'conservative'
}

function periodProfile(type: string, tier: RiskTier) {
  // RSI has limits of its own: a period of 19 is already conservative there but balanced
  // elsewhere.
  return PERIOD_RISK_PROFILES[tier][type === 'RSI' ? 'rsi' : 'other']
}
