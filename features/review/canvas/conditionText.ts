// Conditions as one reads them in a line: "Turnover rate > 3%".
import { getLocale, type Translate } from '#app/i18n/i18n.ts'
import { joinValueAndUnit } from '#app/i18n/numbers/magnitudes.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import {
  CONDITION_OPS,
  timeframesOf,
  type ConditionLeaf,
  type ConditionNode,
  type ConditionOp,
  type ConditionRhs,
  type FieldRef,
} from '#packages/core/canvas/conditions.ts'
import { isFiltering, isGroup } from '#packages/core/canvas/conditionTree.ts'
import type { CatalogField, FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import { formatRangeWithUnit, formatWithUnit } from '#packages/core/numbers/magnitudes.ts'

/**
 * Operators that have no sign here fall back to a translated word in operatorText.
 */
const SYMBOLS: Partial<Record<ConditionOp, string>> = { gt: '>', gte: '≥', lt: '<', lte: '≤', eq: '=', ne: '≠' }
/**
 * Stands in for the bar count in otherSide when the right-hand side gives no n.
 */
const USUAL_BARS = 5

/**
 * A label on the condition replaces the whole sentence, timeframe suffix included. Otherwise a
 * flag operator gets a translated sentence around the field name, and other operators get the name
 * followed by what comparison returns.
 */
export function conditionText(t: Translate, catalog: FieldCatalog | undefined, leaf: ConditionLeaf): string {
  if (leaf.label) return leaf.label
  const name = fieldName(catalog, leaf.field)
  const timeframes = timeframesOf(leaf.field)
  // The suffix is dropped only for a single '1d'. With '1d' and a second timeframe both are named,
  // joined by " + ".
  const isDaily = timeframes.length === 1 && timeframes[0] === '1d'
  const suffix = isDaily ? '' : ` · ${timeframes.map((tf) => translateTimeframeLabel(tf, t)).join(' + ')}`
  const isFlag = CONDITION_OPS[leaf.op] === 'flag'
  const sentence = isFlag ? t(`aiCanvasEdit.cond.text.${leaf.op}`, { name }) : `${name} ${comparison(t, catalog, leaf)}`
  return sentence + suffix
}

/** A condition, or a group with how its members combine: "P/E < 20 or (P/B < 1, not (ST))". */
export function conditionTreeText(t: Translate, catalog: FieldCatalog | undefined, node: ConditionNode): string {
  if (!isGroup(node)) return conditionText(t, catalog, node)
  const members = node.children.filter(isFiltering)
  const [only] = members
  // A group with one filtering member reads as that member alone. 'not' is excepted, because
  // without its own word the meaning would turn round.
  if (only && members.length === 1 && node.op !== 'not') return conditionTreeText(t, catalog, only)
  const text = (key: string, values?: Record<string, string | number>) => t(`aiCanvasEdit.cond.text.${key}`, values)
  const isInBrackets = node.op === 'not' || node.op === 'atLeast'
  // 'not' joins with "or" since it denies each member: not (A or B) holds when neither A nor B
  // does.
  const joint = node.op === 'any' || node.op === 'not' ? text('or') : t('aiCanvasEdit.line.separator')
  const joined = members
    .map((member) => {
      const own = conditionTreeText(t, catalog, member)
      // Brackets are needed only beside siblings. In the example above, the inner group is a plain
      // list next to "P/E < 20", so it is wrapped, while "not (ST)" brings its own brackets.
      return members.length > 1 && isJoined(member) ? text('group', { text: own }) : own
    })
    .join(joint)
  return isInBrackets ? text(node.op, { text: joined, n: node.n ?? 1 }) : joined
}

/** Whether its text is a plain list, which says only inside brackets where it ends. */
function isJoined(node: ConditionNode): boolean {
  // Has to agree with how conditionTreeText drops one-member groups: such a group is judged by the
  // member it reads as. 'not' and 'atLeast' are already in brackets, and a second pair would be
  // noise.
  if (!isGroup(node) || node.op === 'not') return false
  const members = node.children.filter(isFiltering)
  return members.length === 1 ? isJoined(members[0]!) : node.op !== 'atLeast'
}

/** A field with the values of its parameters: "MA 20", "20-day change". */
export function fieldName(catalog: FieldCatalog | undefined, { id, args }: Pick<FieldRef, 'id' | 'args'>): string {
  // Without a catalog or a matching field the id serves as the name. A numberedName takes only the
  // first argument, in place of {n}; otherwise the arguments follow the name, so "MA" with [20]
  // gives "MA 20".
  const { name = id, numberedName = '' } = findField(catalog, id) ?? {}
  return numberedName && args.length > 0 ? numberedName.replace('{n}', String(args[0])) : [name, ...args].join(' ')
}

export function findField(catalog: FieldCatalog | undefined, id: string): CatalogField | undefined {
  return catalog?.fields.find((field) => field.id === id)
}

export function operatorText(t: Translate, op: ConditionOp): string {
  return SYMBOLS[op] ?? t(`aiCanvasEdit.cond.op.${op}`)
}

export function withUnit(text: string, unit: string): string {
  return unit === '%' ? `${text}%` : joinValueAndUnit(text, unit)
}

/**
 * The order of the checks decides which part of the leaf is read: range, then days, a list of
 * values, a rank, and last the other side or a plain value.
 */
function comparison(t: Translate, catalog: FieldCatalog | undefined, leaf: ConditionLeaf): string {
  const { op, value, range, rank, rhs } = leaf
  const text = (key: string, values?: Record<string, string | number>) => t(`aiCanvasEdit.cond.text.${key}`, values)
  const field = findField(catalog, leaf.field.id)
  const unit = field?.unit ?? ''
  const word = operatorText(t, op)
  if (range) {
    return `${word} ${formatRangeWithUnit(range, unit, getLocale()).join(' ~ ')}`
  }
  if (CONDITION_OPS[op] === 'days') return text(op, { count: Number(value) })
  if (Array.isArray(value)) {
    // Options come after states, so an option's label wins where both have the same value.
    const choices = new Map(
      [...(field?.states ?? []), ...(field?.options ?? [])].map((choice) => [choice.value, choice.label]),
    )
    // A value without a label is shown as it is. An empty list joins to an empty string, which is
    // why || and not ?? leads to the "none" text.
    return `${word} ${value.map((one) => choices.get(one) ?? one).join(t('configUi.common.listSeparator')) || text('none')}`
  }
  if (rank) {
    const within = t(`aiCanvasEdit.cond.within.${rank.within}`)
    // A null top means the rank is given as a percentage.
    if (rank.top === null) return text('pct', { within, op: word, n: rank.pct ?? 0 })
    return op === 'lte'
      ? text(rank.isLast ? 'last' : 'top', { within, n: rank.top })
      : text(rank.isLast ? 'lastPlace' : 'place', { within, op: word, n: rank.top })
  }
  return `${word} ${rhs ? otherSide(text, catalog, rhs) : formatWithUnit(value ?? 0, unit, getLocale())}`
}

type Text = (key: string, values: Record<string, number>) => string

/**
 * Scale 1 and offset 0 change nothing and are left out. A field "MA 20" with scale 1.5 and offset
 * -2 gives "MA 20 × 1.5 − 2"; the sign is written apart, hence Math.abs.
 */
function otherSide(text: Text, catalog: FieldCatalog | undefined, rhs: ConditionRhs): string {
  const { mode, field, n, scale, offset } = rhs
  const target = mode === 'field' ? (field ? fieldName(catalog, field) : '--') : text(mode, { count: n ?? USUAL_BARS })
  const multiplied = scale === 1 ? target : `${target} × ${scale}`
  return offset === 0 ? multiplied : `${multiplied} ${offset > 0 ? '+' : '−'} ${Math.abs(offset)}`
}
