/*
 * Turns a day's market figures into a mood score from 0 to 100 and the parts that explain it.
 * `readSentiment` runs seven readers over the same input; each returns one component with its
 * points, its texts and a tone. The points are added to a base, cut to the range and rounded, and
 * the result picks the level. Readers share no state, and their order is just the order of the
 * components.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { signedYiText, yiText } from '#app/i18n/numbers/yiTexts.ts'
import { clamp } from '#packages/core/math/clamp.ts'

type Tone = 'up' | 'down' | 'flat'

/** What a day's mood is read from. Null is unknown, and counts as neutral. Amounts are in hundred millions. */
export interface SentimentInput {
  up: number | null
  down: number | null
  limitUp: number | null
  limitDown: number | null
  /** Stocks that touched the limit up and fell back. */
  brokenLimit: number | null
  /** What waits to buy at the limit up. */
  sealedYi: number | null
  /** The most limit-ups in a row. */
  leaderHeight: number | null
  /**
   * Net flow, so negative when money leaves.
   */
  northYi: number | null
  fundYi: number | null
}

export interface SentimentComponent {
  key: string
  label: string
  value: string
  /**
   * Points added to the score, negative where the reading lowers it. They aren't rounded, so the
   * shown parts may not add up exactly to the score.
   */
  contribution: number
  detail: string
  tone: Tone
}

export interface Sentiment {
  /** From 0 to 100. */
  score: number
  /**
   * A translation key, unlike the texts in the components, which are already translated.
   */
  labelKey: string
  components: SentimentComponent[]
}

/** With it, a day of as many rising as falling stocks and nothing else of note reads 50. */
const BASE = 20
/**
 * Reached when every stock rises. An even split gives 30, which with the base makes 50.
 */
const BREADTH_WEIGHT = 60
/**
 * The most that either money flow, or the balance of limits, can add or take away.
 */
const FLOW_WEIGHT = 10
/**
 * A net flow of 50 reaches the full 10 points.
 */
const NORTH_YI_PER_POINT = 5
/**
 * A net flow of 1000 reaches the full 10 points.
 */
const FUND_YI_PER_POINT = 100
/**
 * 100 more limit-ups than limit-downs reach the full 10 points.
 */
const LIMITS_PER_POINT = 10
const BROKEN_WEIGHT = 5
/**
 * Reached when 999 wait at the limit: 2 × log10(1000) = 6.
 */
const MAX_SEAL = 6
/**
 * Reached at five in a row, where 1.5 × 4 = 6 is cut to 5. Four give 4.5.
 */
const MAX_HEIGHT = 5

/**
 * Must stay sorted from the highest, because the first level whose `from` the score reaches is
 * taken. The entry at 0 catches the rest.
 */
const LEVELS = [
  { from: 80, key: 'extremeBullish' },
  { from: 55, key: 'bullish' },
  { from: 36, key: 'neutral' },
  { from: 20, key: 'bearish' },
  { from: 0, key: 'extremeBearish' },
]

export function readSentiment(input: SentimentInput, t: Translate): Sentiment {
  const components = [breadth, limits, north, fund, broken, seal, height].map((read) => read(input, t))
  const sum = components.reduce((total, { contribution }) => total + contribution, BASE)
  // The parts can add up to as much as 121 or as little as -15, hence the clamp. Rounding comes
  // before the level is chosen, so 79.5 counts as 80 and is `extremeBullish`.
  const score = Math.round(clamp(sum, 0, 100))
  const level = LEVELS.find(({ from }) => score >= from)!
  return { score, labelKey: `reviewDomain.market.sentiment.${level.key}`, components }
}

type Read = (input: SentimentInput, t: Translate) => SentimentComponent

const breadth: Read = ({ up, down }, t) => {
  // Half the weight, because 0 points would mean that every stock fell.
  if (up === null || down === null) return missing('breadth', t, BREADTH_WEIGHT / 2)
  const share = up / Math.max(1, up + down)
  // The tone is given here because the points are never negative, so their sign couldn't say that
  // most stocks fell.
  return component('breadth', t, {
    value: `${Math.round(share * 100)}%`,
    contribution: share * BREADTH_WEIGHT,
    details: { up: up.toLocaleString('en'), down: down.toLocaleString('en') },
    tone: share >= 0.55 ? 'up' : share <= 0.45 ? 'down' : 'flat',
  })
}

const limits: Read = ({ limitUp, limitDown }, t) => {
  if (limitUp === null || limitDown === null) return missing('limit', t)
  const contribution = clamp((limitUp - limitDown) / LIMITS_PER_POINT, -FLOW_WEIGHT, FLOW_WEIGHT)
  return component('limit', t, {
    value: `${limitUp} / ${limitDown}`,
    contribution,
    details: { up: limitUp, down: limitDown },
  })
}

const north: Read = ({ northYi }, t) => flow('north', northYi, NORTH_YI_PER_POINT, t)
const fund: Read = ({ fundYi }, t) => flow('fund', fundYi, FUND_YI_PER_POINT, t)

const broken: Read = ({ brokenLimit, limitUp }, t) => {
  if (brokenLimit === null || limitUp === null) return missing('openLimit', t)
  const share = brokenLimit / Math.max(1, brokenLimit + limitUp)
  // This reading can only lower the score: 10 broken against 30 that held take away 0.25 × 5 =
  // 1.25.
  return component('openLimit', t, { value: String(brokenLimit), contribution: -share * BROKEN_WEIGHT })
}

const seal: Read = ({ sealedYi }, t) => {
  if (sealedYi === null) return missing('seal', t)
  // The logarithm makes each tenfold amount add about 2 points: 9 gives 2 and 99 gives 4. Adding 1
  // lets an amount of 0 give 0.
  const contribution = clamp(2 * Math.log10(Math.max(1, sealedYi + 1)), 0, MAX_SEAL)
  return component('seal', t, { value: yiText(sealedYi), contribution })
}

const height: Read = ({ leaderHeight }, t) => {
  if (leaderHeight === null) return missing('height', t)
  // The first limit-up earns nothing, and each further one in a row earns 1.5.
  const contribution = clamp(1.5 * Math.max(0, leaderHeight - 1), 0, MAX_HEIGHT)
  const value = t(`reviewDomain.market.sentimentValue.${leaderHeight > 0 ? 'limitTimes' : 'none'}`, {
    count: leaderHeight,
  })
  return component('height', t, { value, contribution })
}

function flow(key: string, amountYi: number | null, yiPerPoint: number, t: Translate): SentimentComponent {
  if (amountYi === null) return missing(key, t)
  return component(key, t, {
    value: signedYiText(amountYi),
    contribution: clamp(amountYi / yiPerPoint, -FLOW_WEIGHT, FLOW_WEIGHT),
  })
}

interface Reading {
  value: string
  contribution: number
  details?: Record<string, string | number>
  tone?: Tone
}

/**
 * Without a tone of its own, a component takes it from the sign of its points.
 */
function component(key: string, t: Translate, { value, contribution, details, tone }: Reading): SentimentComponent {
  return {
    key,
    label: t(`reviewDomain.market.sentimentComponent.${key}`),
    value,
    contribution,
    detail: t(`reviewDomain.market.sentimentDetail.${key}`, details),
    tone: tone ?? (contribution > 0 ? 'up' : contribution < 0 ? 'down' : 'flat'),
  }
}

/** The note on the others is the same for all. */
const NAMED_WHEN_MISSING = ['breadth', 'north', 'fund', 'seal']

/**
 * An unknown reading still gets a component, so the list keeps its length and order. It is always
 * flat, even where it carries points, as breadth does.
 */
function missing(key: string, t: Translate, contribution = 0): SentimentComponent {
  return {
    key,
    label: t(`reviewDomain.market.sentimentComponent.${key}`),
    value: t('reviewDomain.market.sentimentValue.missing'),
    contribution,
    detail: t(`reviewDomain.market.sentimentDetail.${NAMED_WHEN_MISSING.includes(key) ? `${key}Missing` : 'missing'}`),
    tone: 'flat',
  }
}
