/*
 * Turns the overview's numbers into short translated facts, and the counts of rising and falling
 * stocks into a verdict on the breadth. buildMarketFacts yields them in a fixed order with the
 * sentiment first, on which callers rely, and leaves out those whose numbers are null.
 * summarizeBreadth works on the two counts alone and returns null where no ratio exists. Neither
 * keeps any state, and texts come from the translate function passed in.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { signedYiText } from '#app/i18n/numbers/yiTexts.ts'
import type { ReviewMarketOverview } from './overview.ts'

/** One thing that the day's market has to say, in a few words. */
export interface MarketFact {
  kind: (typeof MARKET_FACT_KINDS)[number]
  label: string
  tone: 'up' | 'down' | 'flat'
  /** Of the sentiment alone. */
  mood?: Mood
}

interface Mood {
  /** From 0 to 100. */
  score: number
  label: string
}

export const MARKET_FACT_KINDS = ['sentiment', 'breadth', 'limit', 'north', 'capital'] as const

/**
 * Scores from 55 up have the tone "up", those down to 35 "down", and those between are flat.
 */
const BULLISH_FROM = 55
const BEARISH_TO = 35

/** What isn't known is left out. */
export function buildMarketFacts(overview: ReviewMarketOverview, t: Translate): MarketFact[] {
  const { sentiment, up, down, limitUp, limitDown, northNetYi, fundNetYi } = overview
  const { score, labelKey } = sentiment
  const facts: MarketFact[] = []
  // The kind is also the last part of the translation key, so a new kind needs a text of that
  // name. A null for isUp gives the flat tone.
  const add = (kind: MarketFact['kind'], values: Record<string, string | number>, isUp: boolean | null, mood?: Mood) =>
    facts.push({
      kind,
      label: t(`reviewDomain.marketFact.${kind}`, values),
      tone: isUp === null ? 'flat' : isUp ? 'up' : 'down',
      ...(mood && { mood }),
    })
  // Used twice: as the values for the label's text, and as data on the fact itself.
  const mood = { score, label: t(labelKey) }
  add('sentiment', mood, score >= BULLISH_FROM ? true : score <= BEARISH_TO ? false : null, mood)
  if (up !== null && down !== null) {
    add('breadth', { up: up.toLocaleString('en'), down: down.toLocaleString('en') }, up >= down)
  }
  if (limitUp !== null && limitDown !== null) {
    // At least one limit-up is needed for "up": 3 against 3 is up, but 0 against 0 is down.
    add('limit', { up: limitUp, down: limitDown }, limitUp >= Math.max(1, limitDown))
  }
  if (northNetYi !== null) add('north', { amount: signedYiText(northNetYi) }, northNetYi >= 0)
  if (fundNetYi !== null) {
    const flow = t(`reviewFlow.sectorStep.flow.${fundNetYi >= 0 ? 'netIn' : 'netOut'}`)
    add('capital', { flow }, fundNetYi >= 0)
  }
  return facts
}

export interface BreadthSummary {
  up: number
  down: number
  /** From 0 to 1. */
  upRatio: number
  downRatio: number
  conclusion: string
  detail: string
  tone: 'up' | 'down' | 'flat'
}

const BROAD = 0.68
const SPLIT = 0.56

export function summarizeBreadth(
  { up, down }: Pick<ReviewMarketOverview, 'up' | 'down'>,
  t: Translate,
): BreadthSummary | null {
  // With both counts at 0 the ratio would be 0 / 0.
  if (up === null || down === null || up + down === 0) return null
  // Unchanged stocks aren't part of the sum, so the two ratios add up to 1.
  const upRatio = up / (up + down)
  const downRatio = 1 - upRatio
  const rule = (key: string, tone: BreadthSummary['tone']) => {
    const isDown = tone === 'down'
    // The percentage is that of the side the verdict speaks of; a balanced day gives the rising
    // side.
    const value = Math.round((isDown ? downRatio : upRatio) * 100)
    return {
      up,
      down,
      upRatio,
      downRatio,
      tone,
      conclusion: t(`reviewFlow.marketStep.breadth${key}`),
      detail: t(`reviewFlow.marketStep.breadth${isDown ? 'Down' : 'Up'}Percent`, { value }),
    }
  }
  // The broad thresholds must be tested before the split ones, because a ratio of 0.7 passes both.
  // With 1500 up and 3500 down, downRatio is 0.7, which gives BroadDecline and 70. With 2600 and
  // 2400, neither side reaches 0.56, so the day is Balanced with 52.
  if (downRatio >= BROAD) return rule('BroadDecline', 'down')
  if (upRatio >= BROAD) return rule('BroadRise', 'up')
  if (downRatio >= SPLIT) return rule('WeakSplit', 'down')
  return upRatio >= SPLIT ? rule('StrongSplit', 'up') : rule('Balanced', 'flat')
}
