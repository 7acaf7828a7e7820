import type { DrillResult, TradeFacts } from '#local-services/operations/drills/DrillResults.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { MAX_STYLE_TAGS, STYLE_TAGS, type StyleTagKey } from '#packages/core/training/honors.ts'
import type { StyleTag } from '#packages/core/wire/drillHub.ts'

const WINDOW_DAYS = 30
/** Fewer trades say nothing about a style. */
const MIN_TRADES = 8

interface TagRule {
  /** Which trades are judged. All of them unless given. */
  among?: (trade: TradeFacts) => boolean
  holds: (trade: TradeFacts) => boolean
  /** The share of the judged trades for which it has to hold. */
  threshold: number
}

/** Bars are quarters of an hour; a day in Shanghai has 16 of them. */
const RULES: Record<StyleTagKey, TagRule> = {
  patient: { holds: ({ holdingBars }) => holdingBars >= 48, threshold: 0.5 },
  quick: { holds: ({ holdingBars }) => holdingBars <= 8, threshold: 0.6 },
  runs_profits: {
    among: ({ realizedR }) => realizedR !== null && realizedR > 0,
    holds: ({ realizedR }) => realizedR! >= 2,
    threshold: 0.4,
  },
  // A gap or a fee may take a little more than was risked.
  cuts_losses: {
    among: ({ realizedR }) => realizedR !== null && realizedR < 0,
    holds: ({ realizedR }) => realizedR! >= -1.1,
    threshold: 0.8,
  },
  builds_up: { holds: ({ isBuiltUp }) => isBuiltUp, threshold: 0.3 },
  full_size: { holds: ({ size }) => size >= 0.95, threshold: 0.6 },
}

/** How somebody has traded lately, the most marked traits first and one of each dimension. */
export function styleTagsOf(results: readonly DrillResult[], now: number): StyleTag[] {
  const recent = results.filter(({ endedAt }) => endedAt > now - WINDOW_DAYS * DAY_MS)
  const trades = recent.flatMap((result) => result.trades)
  const tags = (Object.keys(RULES) as StyleTagKey[]).flatMap((key): StyleTag[] => {
    const { among = () => true, holds, threshold } = RULES[key]
    const judged = trades.filter(among)
    const count = judged.filter(holds).length
    const value = count / judged.length
    if (judged.length < MIN_TRADES || value < threshold) return []
    return [{ key, value, threshold, count, total: judged.length, trades: trades.length, windowDays: WINDOW_DAYS }]
  })
  tags.sort((a, b) => b.value - b.threshold - (a.value - a.threshold))
  const dimensionOf = ({ key }: StyleTag) => STYLE_TAGS[key].dimension
  const isFirst = (tag: StyleTag) => tags.find((other) => dimensionOf(other) === dimensionOf(tag)) === tag
  return tags.filter(isFirst).slice(0, MAX_STYLE_TAGS)
}
