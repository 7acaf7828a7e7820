/*
 * Checks a training plan one rule at a time and hands back a copy with only the known fields. The
 * first broken rule ends the check through `refuse`, so later rules can rely on earlier ones. The
 * exported predicates hold the rules for a single price, a size and a price's place between the
 * exits.
 */
import { SIZE_TOLERANCE } from './RunDraft.ts'
import { refuse } from './TrainingMessage.ts'
import type { TrainingPlan } from './TrainingRun.ts'

/** The smallest share of the account, or of a position, that an order can name. */
const MIN_SIZE = 0.01

/**
 * The entry must stay first, because a market plan checks only the first row.
 */
const PRICES = [
  ['entryCents', 'entry'],
  ['stopCents', 'stop'],
  ['targetCents', 'target'],
] as const

/** Returns the plan's own fields. Throws a `TrainingRefusal`. */
export function validateTrainingPlan(plan: TrainingPlan): TrainingPlan {
  const { side, entryCents, stopCents, targetCents, entryMode, size } = plan
  if (side !== 'long' && side !== 'short') refuse('miscUi.training.err.needSide')
  const isMarket = entryMode === 'market'
  for (const [field, name] of isMarket ? PRICES.slice(0, 1) : PRICES) {
    if (isPrice(plan[field])) continue
    refuse('miscUi.training.err.pricePositive', { name: { key: `miscUi.training.name.${name}` } })
  }
  // A market plan must have both exits at 0, which `isPrice` would refuse.
  if (isMarket) {
    if (stopCents !== 0 || targetCents !== 0) refuse('trainingQuickUi.err.noExits')
  } else if (!isBetweenExits(plan, entryCents)) {
    refuse(side === 'long' ? 'miscUi.training.err.longPlanRule' : 'miscUi.training.err.shortPlanRule')
  }
  if (size !== undefined && !isSize(size)) refuse('miscUi.training.err.badSize')
  return {
    side,
    entryCents,
    stopCents,
    targetCents,
    ...(entryMode && { entryMode }),
    ...(size !== undefined && { size }),
  }
}

export function isPrice(cents: unknown): boolean {
  return Number.isSafeInteger(cents) && (cents as number) > 0
}

export function isSize(size: unknown): size is number {
  // Only the lower bound has the tolerance; NaN fails both comparisons.
  return typeof size === 'number' && size >= MIN_SIZE - SIZE_TOLERANCE && size <= 1
}

type Exits = Pick<TrainingPlan, 'side' | 'stopCents' | 'targetCents'>

/**
 * Both bounds are strict: a long with stop 900 and target 1100 accepts 1000 but not 900.
 */
export function isBetweenExits({ side, stopCents, targetCents }: Exits, priceCents: number): boolean {
  return side === 'long'
    ? stopCents < priceCents && priceCents < targetCents
    : stopCents > priceCents && priceCents > targetCents
}
