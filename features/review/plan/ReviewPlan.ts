import { MARKET_FACT_KINDS, type MarketFact } from '#features/review/market/marketFacts.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { BattlePlanItem } from '#packages/core/review/records/ReviewWorkflow.ts'

export type Stance = BattlePlanItem['stance']

/** From the least to the most decided. */
export const STANCES: readonly Stance[] = ['observe', 'probe', 'core', 'avoid']

/** One stock of the plan, as it is sealed. Absent fields are unknown or empty. */
export interface ReviewPlanTarget {
  name: string
  symbol: string
  /** The name of the step that it came from. */
  source: string
  newsHitCount: number
  newsHits?: { id: string; title: string }[]
  promoted: boolean
  onDragon: boolean
  carried?: boolean
  note?: string
  /** "observe" is never stored. */
  stance?: Exclude<Stance, 'observe'>
  priceLevel?: string
  condition?: string
  score?: number
  limitUp?: true
  /** In ten thousands. */
  moneyflowWan?: number
  resonanceLong?: number
  resonanceShort?: number
  resonanceNeutral?: number
  lastPrice?: number
  lastPct?: number
}

export interface PlanSector {
  id: string
  name: string
  count?: number
  stocks?: string[]
}

/** What an evening comes to. */
export interface ReviewPlan {
  marketFacts: MarketFact[]
  mainline: PlanSector[]
  observationTargets: ReviewPlanTarget[]
  droppedTargets?: { name: string; symbol: string; source: string }[]
  carriedTargets?: unknown[]
  /** Titles. */
  plannedNews: string[]
  holdingActions: { name: string; symbol: string; decision: string }[]
}

const REQUIRED_LISTS = ['mainline', 'observationTargets', 'plannedNews', 'holdingActions'] as const
const OPTIONAL_LISTS = ['droppedTargets', 'carriedTargets'] as const

/** The plan of a completion, or nothing when an older version has stored another shape. */
export function readStoredPlan(payload: unknown): ReviewPlan | undefined {
  const plan = fieldsOf(fieldsOf(payload)['plan'])
  if (!REQUIRED_LISTS.every((name) => Array.isArray(plan[name]))) return undefined
  const lists = [...REQUIRED_LISTS, ...OPTIONAL_LISTS].filter((name) => Array.isArray(plan[name]))
  return {
    ...(Object.fromEntries(lists.map((name) => [name, plan[name]])) as unknown as ReviewPlan),
    marketFacts: listOf(plan['marketFacts']).flatMap((fact) => readFact(fact) ?? []),
  }
}

/** The day of the figures that a completed plan rests on. */
export function readPlanTradeDate(payload: unknown): string {
  return trimmedText(fieldsOf(fieldsOf(payload)['evidence'])['marketTradeDate'])
}

function readFact(value: unknown): MarketFact | undefined {
  const { kind, label, tone, mood } = fieldsOf(value)
  const text = trimmedText(label)
  if (!isOneOf(kind, MARKET_FACT_KINDS) || !text) return undefined
  const { score, label: name } = fieldsOf(mood)
  return {
    kind,
    label: text,
    tone: isOneOf(tone, ['up', 'down'] as const) ? tone : 'flat',
    ...(isFiniteNumber(score) && { mood: { score, label: trimmedText(name) } }),
  }
}
