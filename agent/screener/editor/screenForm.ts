// What somebody has typed into the editor of a condition, and what becomes of it.
import { nodeAt, type ScreenChipTarget, type ScreenEdit, type UniverseKey } from '#agent/screener/screenChips.ts'
import type { ScreenCatalog, ScreenCatalogField } from '#packages/core/screen/ScreenAnswer.ts'
import {
  COMPARISONS,
  isScreenLeaf,
  SCREEN_LIMITS,
  type ScreenLeaf,
  type ScreenOperator,
  type ScreenSpec,
  type ScreenUniverse,
} from '#packages/core/screen/ScreenSpec.ts'
import { typedNumber } from '#packages/core/numbers/parseTypedNumber.ts'

/**
 * All fields exist at once, though a condition uses only some of them: `mode` and `op` decide
 * whether `value`, the pair `low` and `high`, or `names` with `exclude` is read. Numbers stay as
 * typed text, so an unfinished input can be held and judged.
 */
export interface ScreenForm {
  mode: 'value' | 'industry' | 'market'
  op: ScreenOperator
  value: string
  low: string
  high: string
  names: string[]
  exclude: boolean
  /** What the names are searched for. */
  query: string
}

export type EditorTarget = { kind: 'field'; field: ScreenCatalogField } | { kind: 'universe'; key: UniverseKey }

export type EditorInitial =
  | { kind: 'universe'; key: UniverseKey; value: ScreenUniverse[UniverseKey] }
  | { kind: 'where'; node: ScreenLeaf }

export const VALUE_OPERATORS: readonly ScreenOperator[] = [...COMPARISONS, 'between']
/**
 * A rank is compared by order only, so a form that still holds another operator falls back to `>=`
 * when its edit is made.
 */
export const RANK_OPERATORS: readonly ScreenOperator[] = ['>=', '>', '<=', '<']

/**
 * Handed out as it is when there is nothing to start from, so a form has to be changed by copying.
 * Writing into it or its `names` would show up in the next new form.
 */
const EMPTY: ScreenForm = {
  mode: 'value',
  op: '>=',
  value: '',
  low: '',
  high: '',
  names: [],
  exclude: false,
  query: '',
}

const INVALID = 'chartAgentScreen.editor.invalid'

/** Returns the key of what is wrong with an input, and undefined when nothing is. */
export function screenInputError(text: string, kind: 'value' | 'percentile' | 'days'): string | undefined {
  const number = typedNumber(text)
  // Text that is no finite number ends here, so the range checks below never compare with NaN.
  if (!Number.isFinite(number)) return `${INVALID}.${kind === 'days' ? 'days' : 'number'}`
  if (kind === 'percentile' && (number < 0 || number > 100)) return `${INVALID}.percentile`
  // Days are whole numbers from 0 up to and including the limit: 0 passes, while 2.5 and -1 do
  // not.
  const isDays = Number.isInteger(number) && number >= 0 && number <= SCREEN_LIMITS.days
  return kind === 'days' && !isDays ? `${INVALID}.days` : undefined
}

/**
 * Gives undefined when the path no longer leads to a single condition, and the form then starts
 * empty.
 */
export function initialOf(spec: ScreenSpec, target: ScreenChipTarget): EditorInitial | undefined {
  if (target.kind === 'universe') return { ...target, value: spec.universe?.[target.key] }
  const node = nodeAt(spec, target.path)
  return node && isScreenLeaf(node) ? { kind: 'where', node } : undefined
}

export function screenFormFromTarget(initial: EditorInitial | undefined): ScreenForm {
  if (!initial) return EMPTY
  if (initial.kind === 'universe') {
    const { value } = initial
    return {
      ...EMPTY,
      names: Array.isArray(value) ? value.map(String) : [],
      value: typeof value === 'number' ? String(value) : '',
    }
  }
  const { op = '>=', value, pctRank } = initial.node
  const isNames = op === 'in' || op === 'notIn'
  // A range of [5, 10] fills `low` with "5" and `high` with "10"; for other operators both stay
  // undefined and become empty text below.
  const [low, high] = op === 'between' && Array.isArray(value) ? value.map(String) : []
  // The percentile goes before a plain value, as both share one input. An array is no number and
  // leaves that input empty.
  const number = pctRank?.value ?? (typeof value === 'number' ? value : undefined)
  return {
    ...EMPTY,
    mode: pctRank?.within ?? 'value',
    op: isNames ? '>=' : op,
    value: number === undefined ? '' : String(number),
    low: low ?? '',
    high: high ?? '',
    names: isNames && Array.isArray(value) ? value.map(String) : [],
    exclude: op === 'notIn',
  }
}

/** The list of the catalogue from which names are chosen; undefined for anything that takes numbers. */
export function namesFieldOf(target: EditorTarget): string | undefined {
  if (target.kind === 'field') return target.field.kind === 'category' ? target.field.id : undefined
  return target.key === 'excludeNewDays' ? undefined : target.key
}

/** Returns undefined while the form has a fault. */
export function screenEditFromForm(
  target: EditorTarget,
  form: ScreenForm,
  namesField?: string,
): ScreenEdit | undefined {
  const { mode, op, value, low, high, names, exclude } = form
  // Only the presence of `namesField` counts here. Names go first, so `op`, `mode` and the number
  // inputs are ignored for such a target, and an empty choice yields no edit.
  if (namesField) {
    if (names.length === 0 || names.length > SCREEN_LIMITS.names) return undefined
    if (target.kind === 'universe') return { kind: 'universe', key: target.key, value: names }
    return { kind: 'leaf', node: { field: target.field.id, op: exclude ? 'notIn' : 'in', value: names } }
  }
  // What is left of the universe once names are dealt with takes a count of days.
  if (target.kind === 'universe') {
    if (screenInputError(value, 'days')) return undefined
    return { kind: 'universe', key: target.key, value: typedNumber(value) }
  }
  const field = target.field.id
  if (mode !== 'value') {
    if (screenInputError(value, 'percentile')) return undefined
    // `between` may remain from the value mode, and a rank takes a single number.
    const rankOp = RANK_OPERATORS.includes(op) ? op : '>='
    return { kind: 'leaf', node: { field, op: rankOp, pctRank: { within: mode, value: typedNumber(value) } } }
  }
  if (op === 'between') {
    // Equal bounds make a valid range, so 5 to 5 passes and 6 to 5 does not.
    const isRange =
      !screenInputError(low, 'value') && !screenInputError(high, 'value') && typedNumber(low) <= typedNumber(high)
    return isRange ? { kind: 'leaf', node: { field, op, value: [typedNumber(low), typedNumber(high)] } } : undefined
  }
  return screenInputError(value, 'value') ? undefined : { kind: 'leaf', node: { field, op, value: typedNumber(value) } }
}

/** The head of the form. */
export function targetTitleOf(target: EditorTarget, { fields }: ScreenCatalog): string | undefined {
  if (target.kind === 'field') return target.field.labelZh
  // A universe key is plural where the catalogue's field is singular. A key not listed, such as
  // `excludeNewDays`, has no title here.
  const id = { boards: 'board', industries: 'industry', concepts: 'concept' }[target.key as string]
  return id && (fields.find((field) => field.id === id)?.labelZh ?? id)
}
