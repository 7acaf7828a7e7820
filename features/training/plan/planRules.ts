// What the three prices of a plan may be, whichever way the user gives them.
import { referenceCents } from '#packages/core/training/position.ts'
import type { TrainingPlan, TrainingRun, TrainingSide } from '#packages/core/training/TrainingRun.ts'

export type LineKind = 'entry' | 'stop' | 'target'
export type PlanPrices = Readonly<Record<LineKind, number | null>>
export type PlanEntryMode = 'price' | 'next_open'
/** The side of the entry on which a line has to lie. */
export type LineRule = 'above' | 'below'

export interface PriceBounds {
  min: number
  max: number
}

/** What the user has chosen of a plan so far. Prices are whole numbers at the run's price scale. */
export interface PlanInputs extends PlanPrices {
  side: TrainingSide | null
  entryMode: PlanEntryMode
  openSize: number
}

export const NO_PRICES: PlanPrices = { entry: null, stop: null, target: null }

const PICK_ORDER: Record<PlanEntryMode, readonly LineKind[]> = {
  price: ['entry', 'stop', 'target'],
  next_open: ['stop', 'target'],
}

/** The price that the next click on the chart sets. */
export function nextMissingKind(prices: PlanPrices, entryMode: PlanEntryMode): LineKind | null {
  return PICK_ORDER[entryMode].find((kind) => prices[kind] === null) ?? null
}

export function ruleOf(kind: 'stop' | 'target', side: TrainingSide): LineRule {
  return (kind === 'target') === (side === 'long') ? 'above' : 'below'
}

/** The rules that stop and target break. */
export function lineConflicts(side: TrainingSide | null, prices: PlanPrices): Partial<Record<LineKind, LineRule>> {
  const { entry } = prices
  if (!side || entry === null) return {}
  const broken = (['stop', 'target'] as const).flatMap((kind) => {
    const [price, rule] = [prices[kind], ruleOf(kind, side)]
    const holds = price === null || (rule === 'above' ? price > entry : price < entry)
    return holds ? [] : [[kind, rule] as const]
  })
  return Object.fromEntries(broken)
}

/** Who has put a stop or a target on one side of the entry has also said which way they want to trade. */
export function sideOfPrices({ entry, stop, target }: PlanPrices): TrainingSide | null {
  if (entry === null || (stop === null && target === null)) return null
  const isLong = stop === null ? target! > entry : stop < entry
  return isLong ? 'long' : 'short'
}

/** The prices that a line may have. Without a side, any. Bounds that cross leave a line where it is. */
export function lineBounds(
  run: TrainingRun | null,
  side: TrainingSide | null,
  prices: PlanPrices,
  kind: LineKind,
): PriceBounds {
  const free: PriceBounds = { min: 1, max: Number.MAX_SAFE_INTEGER }
  if (!run || !side) return free
  const above = (price: number | null) => (price === null ? free : { ...free, min: price + 1 })
  const below = (price: number | null) => (price === null ? free : { ...free, max: price - 1 })
  if (kind !== 'entry') {
    // An open position can be stopped on either side of its entry, but never beyond the present price.
    const limit = run.position ? referenceCents(run) : prices.entry
    return ruleOf(kind, side) === 'above' ? above(limit) : below(limit)
  }
  if (run.position) return free
  const [lower, upper] = side === 'long' ? [prices.stop, prices.target] : [prices.target, prices.stop]
  return { min: above(lower).min, max: below(upper).max }
}

export function clampToWall(price: number, { min, max }: PriceBounds): number {
  return min > max ? price : Math.min(max, Math.max(min, price))
}

export function rewardToRisk({ entry, stop, target }: PlanPrices): number | null {
  if (entry === null || stop === null || target === null || stop === entry) return null
  return Math.abs(target - entry) / Math.abs(entry - stop)
}

/** The target that makes so many times the risk. Null where no price is left for it. */
export function targetForRatio({ entry, stop }: PlanPrices, side: TrainingSide, ratio: number): number | null {
  if (entry === null || stop === null || !(ratio > 0)) return null
  const target = Math.round(entry + ratio * (entry - stop))
  const isOnItsSide = ruleOf('target', side) === 'above' ? target > entry : target < entry
  return isOnItsSide && target > 0 && Number.isSafeInteger(target) ? target : null
}

export function planOf(inputs: PlanInputs): TrainingPlan | null {
  const { side, entry, stop, target, entryMode, openSize } = inputs
  if (!side || entry === null || stop === null || target === null) return null
  return {
    side,
    entryCents: entry,
    stopCents: stop,
    targetCents: target,
    ...(entryMode === 'next_open' && { entryMode }),
    size: openSize,
  }
}

export function isSamePlan(a: TrainingPlan | null, b: TrainingPlan | null): boolean {
  if (!a || !b) return a === b
  return (
    a.side === b.side &&
    a.entryCents === b.entryCents &&
    a.stopCents === b.stopCents &&
    a.targetCents === b.targetCents &&
    a.entryMode === b.entryMode &&
    (a.size ?? 1) === (b.size ?? 1)
  )
}
