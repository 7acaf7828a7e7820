// What conditions can ask about, as the service describes it. Every text is in the language of the request.
import type { ConditionLeaf, ConditionOp, ConditionTimeframe } from './conditions.ts'

export interface NamedValue {
  value: string
  label: string
}

export interface FieldParam {
  type: 'num'
  label: string
  default: number
  min: number
  max: number
}

/** "per_symbol": only a run can count its hits. "pending": its data isn't there yet. */
export type FieldStatus = 'ready' | 'per_symbol' | 'pending' | 'unavailable'

export interface CatalogField {
  id: string
  name: string
  /** With `{n}` in the place of its parameter, such as "{n}-day change". Empty when the parameter follows the name. */
  numberedName: string
  /** Of the Chinese name's pinyin, or of the words. */
  initials: string
  aliases: string[]
  group: string
  subgroup: string
  /** It describes the whole market, and so belongs into a gate. */
  marketLevel: boolean
  /** Empty for a plain number. */
  unit: string
  ops: ConditionOp[]
  /** For "stateIn". */
  states: NamedValue[]
  /** For the operators with a list. */
  options: NamedValue[]
  rankable: boolean
  /** A sort can follow it. */
  sortable: boolean
  /** Its earlier values are forward-adjusted. */
  adjusted: boolean
  status: FieldStatus
  note: string
  unavailableReason: string
  /** Why its values are approximate. Empty when they are exact. */
  approx: string
  params: FieldParam[]
  maxN: number | null
  /** Empty when it has days only. */
  timeframes: ConditionTimeframe[]
}

export interface QuickCondition {
  id: string
  label: string
  leaf: ConditionLeaf
}

export interface FieldCatalog {
  groups: { id: string; name: string; subgroups: { id: string; name: string }[] }[]
  fields: CatalogField[]
  /** Ready-made conditions for one click. */
  quick: QuickCondition[]
}

export function isUsable({ status }: Pick<CatalogField, 'status'>): boolean {
  return status === 'ready' || status === 'per_symbol'
}

/**
 * The numbers with which this one can be compared. One with parameters can also be compared with itself, as in "MA 5
 * crosses above MA 20", and stands last then: nobody means it with the same period.
 */
export function comparableFields({ fields }: Pick<FieldCatalog, 'fields'>, field: CatalogField): CatalogField[] {
  const others = fields.filter(
    (other) =>
      other.id !== field.id &&
      other.unit === field.unit &&
      other.marketLevel === field.marketLevel &&
      other.ops.includes('gt') &&
      isUsable(other),
  )
  return field.params.length > 0 ? [...others, field] : others
}
