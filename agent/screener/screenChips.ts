// A screen as a row of chips: one for each setting of the universe, and one for each condition.
import { getLocale, t } from '#app/i18n/i18n.ts'
import { formatPlainNumber, MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { formatRangeWithUnit, formatWithUnit } from '#packages/core/numbers/magnitudes.ts'
import type { ScreenCatalog } from '#packages/core/screen/ScreenAnswer.ts'
import {
  isScreenLeaf,
  membersOf,
  type ScreenLeaf,
  type ScreenNode,
  type ScreenOperator,
  type ScreenSpec,
  type ScreenUniverse,
} from '#packages/core/screen/ScreenSpec.ts'

export type UniverseKey = keyof ScreenUniverse

export type ScreenChipTarget = { kind: 'universe'; key: UniverseKey } | { kind: 'where'; path: string }

export interface ScreenChip {
  /** "universe.<key>", or the path of the condition. */
  id: string
  target: ScreenChipTarget
  label: string
  editable: boolean
}

export type ScreenEdit =
  | { kind: 'universe'; key: UniverseKey; value: ScreenUniverse[UniverseKey] }
  | { kind: 'leaf'; node: ScreenLeaf }

/** In the order of their chips. */
const UNIVERSE_KEYS: readonly UniverseKey[] = [
  'symbols',
  'boards',
  'industries',
  'concepts',
  'excludeSt',
  'excludeNewDays',
  'includeSuspended',
]
/**
 * This only makes `editable` false. removeChip doesn't look at it, so these settings can still be
 * taken out.
 */
const NOT_EDITABLE = new Set<UniverseKey>(['symbols', 'excludeSt', 'includeSuspended'])

/**
 * An operator that isn't listed, such as `<`, is shown as it is written.
 */
export const OPERATOR_SYMBOLS: Partial<Record<ScreenOperator, string>> = {
  '>=': '≥',
  '<=': '≤',
  '!=': '≠',
}

const MAX_DECIMALS = 4

/**
 * Settings come first, in the order of UNIVERSE_KEYS, then the conditions. applyScreenEdit and
 * removeChip parse the paths that are written here, so a change of their form has to be made in
 * all three.
 */
export function buildScreenChips(spec: ScreenSpec, catalog: ScreenCatalog): ScreenChip[] {
  const { universe = {}, where } = spec
  const chips = UNIVERSE_KEYS.flatMap((key): ScreenChip[] => {
    const label = universeChipText(universe, key, catalog)
    const target = { kind: 'universe', key } as const
    return label ? [{ id: `universe.${key}`, target, label, editable: !NOT_EDITABLE.has(key) }] : []
  })
  return [...chips, ...conditionsOf(where).map(({ path, node }) => conditionChip(path, node, catalog))]
}

/**
 * Only a top-level `all` is split, since each of its members holds by itself: two members give
 * `where.all[0]` and `where.all[1]`. An `any` group or a lone condition stays one chip with the
 * path `where`.
 */
function conditionsOf(where: ScreenNode | undefined): { path: string; node: ScreenNode }[] {
  if (!where) return []
  if ('all' in where) return where.all.map((node, index) => ({ path: `where.all[${index}]`, node }))
  return [{ path: 'where', node: where }]
}

function conditionChip(path: string, node: ScreenNode, catalog: ScreenCatalog): ScreenChip {
  // Groups and comparisons with another field aren't editable; a condition on a rank is.
  const editable = isScreenLeaf(node) && node.ref === undefined
  return { id: path, target: { kind: 'where', path }, label: nodeText(node, catalog), editable }
}

/** A group in one chip: "A or B". */
function nodeText(node: ScreenNode, catalog: ScreenCatalog): string {
  if (isScreenLeaf(node)) return screenLeafChipText(node, catalog)
  const separator = t('any' in node ? 'chartAgentScreen.chip.or' : 'chartAgentScreen.chip.scopeSeparator')
  return membersOf(node)!
    .map((member) => nodeText(member, catalog))
    .join(separator)
}

/** Undefined for a setting that is not made. */
export function universeChipText(universe: ScreenUniverse, key: UniverseKey, catalog: ScreenCatalog) {
  const value = universe[key]
  // Zero passes, so `excludeNewDays: 0` still has a text, while false and an empty list have none.
  if (value === undefined || value === false || (Array.isArray(value) && value.length === 0)) return undefined
  switch (key) {
    case 'symbols':
      return t('chartAgentScreen.chip.watchlist', { count: universe.symbols!.length })
    case 'boards':
      return t('chartAgentScreen.chip.boards', { names: joinNames(universe.boards!, 'boards', catalog) })
    case 'industries':
    case 'concepts':
      return t(`chartAgentScreen.chip.${key}`, { names: joinNames(universe[key]!, key, catalog) })
    case 'excludeNewDays':
      return t('chartAgentScreen.chip.excludeNew', { days: universe.excludeNewDays! })
    // Left here are `excludeSt` and `includeSuspended`, which need no figures. The message key is
    // made from the setting's name, so a new switch needs a message of that name.
    default:
      return t(`chartAgentScreen.chip.${key}`)
  }
}

/**
 * The first form that fits wins: list, rank, other field, range, plain comparison. A condition
 * with both `pctRank` and `value` is therefore told by its rank. Without an operator it reads as
 * `>=`.
 */
export function screenLeafChipText(leaf: ScreenLeaf, catalog: ScreenCatalog): string {
  const { op = '>=', value, pctRank, ref } = leaf
  const known = catalog.fields.find(({ id }) => id === leaf.field)
  const field = fieldLabel(leaf.field, catalog)
  const unit = known?.unit ?? ''
  const symbol = OPERATOR_SYMBOLS[op] ?? op
  if (op === 'in' || op === 'notIn') {
    // The names of the values are kept in the catalog under the id of the field. They are compared
    // as strings, so numbers are converted first.
    const names = joinNames(Array.isArray(value) ? value.map(String) : [], leaf.field, catalog)
    return t(`chartAgentScreen.chip.${op}`, { field, short: field, names })
  }
  if (pctRank) {
    const key = pctRank.within === 'industry' ? 'pctIndustry' : 'pctMarket'
    return t(`chartAgentScreen.chip.${key}`, { field, op: symbol, value: numberText(pctRank.value) })
  }
  if (ref !== undefined) return t('chartAgentScreen.chip.ref', { field, op: symbol, ref: fieldLabel(ref, catalog) })
  if (op === 'between' && Array.isArray(value)) {
    // Both ends are formatted together so that the unit is told once: −8 and 3 with "%" read
    // "−8–3%".
    const [low, high] = formatRangeWithUnit([Number(value[0]), Number(value[1])], unit, getLocale())
    return t('chartAgentScreen.chip.between', { field, low: low!, high: high! })
  }
  // A condition whose value isn't a number still gets a text, with a placeholder for the figure.
  const told = typeof value === 'number' ? formatWithUnit(value, unit, getLocale()) : MISSING_NUMBER
  return t('chartAgentScreen.chip.compare', { field, op: symbol, value: told })
}

/** Names a place among the conditions, where the service has found a fault or tells how many stocks were left. */
export function screenPathLabel(spec: ScreenSpec, path: string, catalog: ScreenCatalog): string {
  const { universe = {} } = spec
  if (path === 'universe') {
    const texts = UNIVERSE_KEYS.map((key) => universeChipText(universe, key, catalog)).filter((text) => text)
    // With no setting made, the joined text is empty, and `||` turns it into the words for the
    // whole market.
    return texts.join(t('chartAgentScreen.chip.scopeSeparator')) || t('chartAgentScreen.chip.wholeMarket')
  }
  if (path.startsWith('universe.')) {
    const key = UNIVERSE_KEYS.find((known) => path === `universe.${known}`)
    // An unknown key and a setting that isn't made both fall back to the path itself, so the label
    // is never undefined.
    return (key && universeChipText(universe, key, catalog)) ?? path
  }
  const node = path.startsWith('where') ? nodeAt(spec, path) : undefined
  return node ? nodeText(node, catalog) : path
}

/**
 * Goes one level down for each index in the path: `where.all[1].any[0]` takes the second member,
 * then the first member of that. A path without an index gives the root. An index that is out of
 * range gives undefined, which the remaining steps carry through.
 */
export function nodeAt({ where }: ScreenSpec, path: string): ScreenNode | undefined {
  let node = where
  for (const [, index] of path.matchAll(/\.(?:all|any)\[(\d+)\]/g)) node = node && membersOf(node)?.[Number(index)]
  return node
}

/** Replaces what the target names; without one, a condition joins the others. */
export function applyScreenEdit(spec: ScreenSpec, edit: ScreenEdit, target?: ScreenChipTarget): ScreenSpec {
  // The edits below write into this copy, so the caller's spec stays as it was.
  const next = structuredClone(spec)
  if (edit.kind === 'universe') return { ...next, universe: { ...next.universe, [edit.key]: edit.value } }
  const { where } = next
  if (target?.kind === 'where') {
    // Matches direct members of the root only: `where.any[2]` gives 2, but `where.all[0].any[1]`
    // matches nothing and the copy is returned without a change.
    const [, index] = /^where\.(?:all|any)\[(\d+)\]$/.exec(target.path) ?? []
    const members = where && index !== undefined ? membersOf(where) : undefined
    if (target.path === 'where') return { ...next, where: edit.node }
    if (members) members[Number(index)] = edit.node
    return next
  }
  // A new condition must narrow the screen. A root of "A or B" is therefore wrapped as the first
  // member of a new `all`, giving "(A or B) and C"; pushed into the `any`, C would widen it.
  if (where && 'all' in where) where.all.push(edit.node)
  else next.where = { all: where ? [where, edit.node] : [edit.node] }
  return next
}

/**
 * Expects a target as buildScreenChips makes it, at most one level deep, because the last index of
 * the path is applied to the root's members. Removing the chip `where` drops a whole `any` group.
 */
export function removeChip(spec: ScreenSpec, { target }: Pick<ScreenChip, 'target'>): ScreenSpec {
  const next = structuredClone(spec)
  if (target.kind === 'universe') delete next.universe?.[target.key]
  else if (target.path === 'where') delete next.where
  else if (next.where) membersOf(next.where)?.splice(Number(/(\d+)\]$/.exec(target.path)![1]), 1)
  return normalizeScreenSpec(next)
}

/** Without empty members, so that equal screens look equal. */
export function normalizeScreenSpec({ market, universe, where }: ScreenSpec): ScreenSpec {
  // Only a group with no members is dropped. For a lone condition without members the length is
  // undefined, which isn't 0, so it stays.
  const hasConditions = where && membersOf(where)?.length !== 0
  const hasUniverse = universe && Object.keys(universe).length > 0
  // Spreading undefined or false adds no key at all. A key that is present but undefined could
  // make two equal screens differ.
  return { ...(market && { market }), ...(hasUniverse && { universe }), ...(hasConditions && { where }) }
}

function fieldLabel(id: string, { fields }: ScreenCatalog): string {
  return fields.find((field) => field.id === id)?.labelZh ?? id
}

function numberText(value: number): string {
  return formatPlainNumber(value, MAX_DECIMALS)
}

function joinNames(ids: readonly string[], source: string, { names }: ScreenCatalog): string {
  // An id without a name in the catalog is shown as it is, so no value disappears from the list.
  const labels = ids.map((id) => names[source]?.find((name) => name.id === id)?.label ?? id)
  return labels.join(t('chartAgentScreen.chip.nameSeparator'))
}
