// The conditions of a filter, as they are stored, and what a change of one of them does to the rest of it.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { CatalogField } from './FieldCatalog.ts'

export const GROUP_OPS = ['all', 'any', 'atLeast', 'not'] as const
export type GroupOp = (typeof GROUP_OPS)[number]

export interface ConditionGroup {
  id: string
  type: 'group'
  op: GroupOp
  /** Only with "atLeast": how many of its children must hold. */
  n?: number | undefined
  children: ConditionNode[]
  disabled: boolean
}

export type ConditionNode = ConditionGroup | ConditionLeaf

/** From short to long. Technical fields alone have them. */
export const CONDITION_TIMEFRAMES = ['1h', '1d', '1w', '1mo'] as const
export type ConditionTimeframe = (typeof CONDITION_TIMEFRAMES)[number]
const USUAL_TIMEFRAME = '1d'

export interface FieldRef {
  id: string
  /** The values of the field's parameters, in their order. */
  args: number[]
  /** Days alone when absent. A list holds two or more. */
  tf?: ConditionTimeframe | ConditionTimeframe[] | null | undefined
}

/** What each operator compares with. */
export const CONDITION_OPS = {
  gt: 'comparison',
  gte: 'comparison',
  lt: 'comparison',
  lte: 'comparison',
  eq: 'comparison',
  ne: 'comparison',
  between: 'range',
  outside: 'range',
  crossUp: 'cross',
  crossDown: 'cross',
  in: 'choices',
  notIn: 'choices',
  containsAny: 'choices',
  containsAll: 'choices',
  containsNone: 'choices',
  keywordAny: 'keywords',
  keywordAll: 'keywords',
  stateIn: 'states',
  isTrue: 'flag',
  isFalse: 'flag',
  withinPast: 'days',
  withinNext: 'days',
} as const
export type ConditionOp = keyof typeof CONDITION_OPS

/** Another field of the same unit, the field's own average, or its own value of some bars ago. */
export interface ConditionRhs {
  mode: 'field' | 'selfAvg' | 'selfAgo'
  field: Pick<FieldRef, 'id' | 'args'> | null
  /** In bars. Null for another field. */
  n: number | null
  scale: number
  /** Added after scaling. */
  offset: number
}

export const RANK_UNIVERSES = ['market', 'industry', 'concept', 'batch'] as const
export type RankUniverse = (typeof RANK_UNIVERSES)[number]

/** One of `top` and `pct` is set. */
export interface ConditionRank {
  /** "batch" means the stocks that have come this far. */
  within: RankUniverse
  top: number | null
  pct: number | null
  /** With `top`: the last ones, as in "the 20 smallest companies". */
  isLast?: true | undefined
}

/** In how many of the newest bars a crossing may have happened. */
export interface ConditionSeq {
  kind: 'within'
  n: number
  k: null
}

/** What an operator compares with. Only what it needs is set. */
export interface Operands {
  value: number | string[] | null
  range: [number, number] | null
  rhs: ConditionRhs | null
  rank: ConditionRank | null
  seq: ConditionSeq | null
}

export interface ConditionLeaf extends Operands {
  id: string
  field: FieldRef
  op: ConditionOp
  /** Only for two or more timeframes. */
  tfMode?: 'all' | 'atLeast' | undefined
  /** With "atLeast": in how many of them the condition must hold. */
  tfK?: number | undefined
  /** A column doesn't filter: the result shows its field. */
  role?: 'filter' | 'column' | undefined
  disabled: boolean
  /** In place of the condition's own text. */
  label?: string | undefined
}

/** Of one filter. */
export const CONDITION_LIMITS = { condLeaves: 40, condDepth: 4, columns: 8, gate: 6 } as const

export const OPERAND_LIMITS = { bars: 250, days: 250, top: 500, keywords: 40, choices: 200 } as const

const NO_OPERANDS: Operands = { value: null, range: null, rhs: null, rank: null, seq: null }

/** What a newly chosen operator compares with at first. */
export function resetOperands(field: Pick<CatalogField, 'states'> | undefined, op: ConditionOp): Operands {
  switch (CONDITION_OPS[op]) {
    case 'comparison':
      return { ...NO_OPERANDS, value: 0 }
    case 'range':
      return { ...NO_OPERANDS, range: [0, 10] }
    case 'cross':
      return { ...NO_OPERANDS, value: 0, seq: { kind: 'within', n: 3, k: null } }
    case 'choices':
    case 'keywords':
      return { ...NO_OPERANDS, value: [] }
    case 'states':
      return { ...NO_OPERANDS, value: field?.states.slice(0, 1).map(({ value }) => value) ?? [] }
    case 'flag':
      return NO_OPERANDS
    case 'days':
      return { ...NO_OPERANDS, value: 5 }
  }
}

/** How a comparison finds the number to compare with. */
export type OperandMode = 'const' | ConditionRhs['mode'] | 'pct' | 'top'

export function operandModeOf({ rank, rhs }: Pick<Operands, 'rank' | 'rhs'>): OperandMode {
  if (rank) return rank.top === null ? 'pct' : 'top'
  return rhs?.mode ?? 'const'
}

/** `comparable` is the first field of the same unit. */
export function withOperandMode(
  leaf: ConditionLeaf,
  mode: OperandMode,
  comparable: CatalogField | undefined,
): ConditionLeaf {
  const reset = { ...leaf, ...resetOperands(undefined, leaf.op), value: null }
  const own = { field: null, n: 5, offset: 0 }
  switch (mode) {
    case 'const':
      return { ...reset, value: isFiniteNumber(leaf.value) ? leaf.value : 0 }
    case 'field':
      return { ...reset, rhs: rhsOfField(comparable) }
    case 'selfAvg':
      return { ...reset, rhs: { ...own, mode, scale: 2 } }
    case 'selfAgo':
      return { ...reset, rhs: { ...own, mode, scale: 1 } }
    case 'pct': {
      const op = leaf.op === 'gte' || leaf.op === 'gt' ? 'gte' : 'lte'
      return { ...reset, op, rank: { within: 'industry', top: null, pct: 30 } }
    }
    case 'top':
      return { ...reset, op: 'lte', rank: { within: 'market', top: 20, pct: null } }
  }
}

export function rhsOfField(field: CatalogField | undefined): ConditionRhs {
  return { mode: 'field', field: field ? refOf(field) : null, n: null, scale: 1, offset: 0 }
}

/** A reference to the field with its usual parameters. */
export function refOf({ id, params }: Pick<CatalogField, 'id' | 'params'>): FieldRef {
  return { id, args: params.map((param) => param.default) }
}

/** The same for equal references, however their timeframe is written. */
export function keyOfField(ref: FieldRef): string {
  return [ref.id, ...ref.args, timeframesOf(ref).join('+')].join(' ')
}

export function timeframesOf({ tf }: Pick<FieldRef, 'tf'>): readonly ConditionTimeframe[] {
  if (Array.isArray(tf)) return tf
  return [tf ?? USUAL_TIMEFRAME]
}

/** The last timeframe can't be removed. */
export function toggleConditionTimeframe(
  leaf: ConditionLeaf,
  tf: ConditionTimeframe,
  offered: readonly ConditionTimeframe[],
): ConditionLeaf {
  const chosen = timeframesOf(leaf.field)
  const isRemoved = chosen.includes(tf)
  if (isRemoved && chosen.length === 1) return leaf
  const wanted = isRemoved ? chosen.filter((one) => one !== tf) : [...chosen, tf]
  const left = wanted.toSorted((a, b) => offered.indexOf(a) - offered.indexOf(b))
  const { tfMode = 'all', tfK = 1, ...rest } = leaf
  if (left.length === 1) return { ...rest, field: { ...leaf.field, tf: left[0] === USUAL_TIMEFRAME ? null : left[0] } }
  const k = tfMode === 'atLeast' ? { tfK: Math.min(tfK, left.length) } : {}
  return { ...rest, field: { ...leaf.field, tf: left }, tfMode, ...k }
}

export function newLeaf(id: string, field: CatalogField): ConditionLeaf {
  const op = field.ops[0] ?? 'gte'
  return { id, field: refOf(field), op, ...resetOperands(field, op), disabled: false }
}

/** The operator and what it compares with stay where they also fit the new field. `old` is the present one. */
export function retargetLeaf(leaf: ConditionLeaf, field: CatalogField, old: CatalogField | undefined): ConditionLeaf {
  const { id, role, disabled } = leaf
  const fresh: ConditionLeaf = { ...newLeaf(id, field), ...(role && { role }), disabled }
  if (!field.ops.includes(leaf.op)) return fresh
  const kind = CONDITION_OPS[leaf.op]
  const isNumeric = kind === 'comparison' || kind === 'range' || kind === 'cross'
  const fits = isNumeric && old?.unit === field.unit && (!leaf.rank || field.rankable)
  const { value, range, rhs, rank, seq } = fits ? leaf : resetOperands(field, leaf.op)
  return { ...fresh, op: leaf.op, value, range, rhs, rank, seq }
}
