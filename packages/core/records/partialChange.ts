// What has changed between two versions of a record, down to the parts that a plan names, so that the change can be
// applied to a third version without undoing what others have changed there.
//
// A list whose items have ids is compared item by item, and its order counts only for new items.
import { isPlainRecord } from './isRecord.ts'
import { isSameJson } from './isSameJson.ts'
import { joinLines } from './joinLines.ts'

/**
 * "whole" is replaced at once, and "lines" is a text that is joined line by line. `each` holds for every field of a record
 * but those in `except`. `items` holds for every item of a list of records, which are told apart by their `key`, usually
 * their id; `newest` says where a new one goes. `join` is called for a new item that the other version has got too. Without
 * it, the new one takes that one's place.
 */
export type ChangePlan =
  | 'whole'
  | 'lines'
  | { each: ChangePlan; except?: Readonly<Record<string, ChangePlan>> }
  | { items: ChangePlan; newest: 'first' | 'last'; key?: string; join?(known: object, added: object): object }

/**
 * The parts that have changed, or the new value, for "lines" with the text that it was made from. No value means that the
 * part is gone. `isNew` marks an item that has to be joined. A change can be kept as JSON.
 */
export type PartialChange =
  | { parts: Record<string, PartialChange> }
  | { value?: unknown; madeFrom?: string; isNew?: true }

type Item = Record<string, unknown>

/** Undefined when nothing has changed. Parts that both versions share are not looked into. */
export function changeBetween(before: unknown, after: unknown, plan: ChangePlan): PartialChange | undefined {
  if (before === after) return undefined
  if (plan === 'whole') return isSameJson(before, after) ? undefined : { value: after }
  if (plan === 'lines') return { value: after, madeFrom: typeof before === 'string' ? before : '' }
  const pairs = differingParts(before, after, plan)
  if (!pairs) return { value: after }
  const parts = pairs.flatMap(([name, old, next]): [string, PartialChange][] => {
    if (old === undefined && 'items' in plan && plan.join) return [[name, { value: next, isNew: true }]]
    const change = changeBetween(old, next, planOfPart(plan, name))
    return change ? [[name, change]] : []
  })
  // A new list or record is one even while it is empty.
  return parts.length > 0 || before === undefined ? { parts: Object.fromEntries(parts) } : undefined
}

export function withChange(current: unknown, change: PartialChange, plan: ChangePlan): unknown {
  if (!('parts' in change)) {
    const { value, madeFrom = '' } = change
    if (plan !== 'lines' || typeof current !== 'string') return value
    // An emptied text may be null.
    if (value === null) return joinLines(current, '', madeFrom) || null
    return typeof value === 'string' ? joinLines(current, value, madeFrom) : value
  }
  if (plan === 'whole' || plan === 'lines') return current
  const { parts } = change
  if ('each' in plan) {
    const record = new Map(Object.entries(isPlainRecord(current) ? current : {}))
    for (const [name, part] of Object.entries(parts)) {
      const value = withChange(record.get(name), part, planOfPart(plan, name))
      if (value === undefined) record.delete(name)
      else record.set(name, value)
    }
    return Object.fromEntries(record)
  }
  const { key = 'id', newest } = plan
  const items = Array.isArray(current) ? (current as Item[]) : []
  const known = new Set(items.map((item) => item[key]))
  const changed = items.flatMap((item) => {
    const name = String(item[key])
    const part = Object.hasOwn(parts, name) ? parts[name] : undefined
    if (!part) return item
    if (plan.join && 'isNew' in part) return plan.join(item, part.value as Item) as Item
    return (withChange(item, part, plan.items) as Item | undefined) ?? []
  })
  const added = Object.entries(parts).flatMap(([name, part]) => {
    const item = known.has(name) ? undefined : (withChange(undefined, part, plan.items) as Item | undefined)
    // Without its key, it is a mere change of an item that others have removed.
    return item && Object.hasOwn(item, key) ? item : []
  })
  return newest === 'first' ? [...added, ...changed] : [...changed, ...added]
}

/** Names what has changed: a field as "thesis", an item of a list or a part of a record as "trades/t-1". */
export function namesOfChange(change: PartialChange | undefined): string[] {
  if (!change || !('parts' in change)) return []
  return Object.entries(change.parts).flatMap(([name, part]) =>
    'parts' in part ? Object.keys(part.parts).map((id) => `${name}/${id}`) : [name],
  )
}

/** The change that gives the named parts the values that they have in the record. */
export function changeOfNames(names: readonly string[], record: object): PartialChange {
  const fields = new Map<string, unknown>(Object.entries(record))
  const partNames = new Map<string, string[]>()
  for (const name of names) {
    const slash = name.indexOf('/')
    const field = slash < 0 ? name : name.slice(0, slash)
    if (!partNames.has(field)) partNames.set(field, [])
    if (slash >= 0) partNames.get(field)!.push(name.slice(slash + 1))
  }
  return {
    parts: Object.fromEntries(
      Array.from(partNames, ([field, own]): [string, PartialChange] => {
        const value = fields.get(field)
        const parts = Array.isArray(value)
          ? new Map(value.map((item: Item) => [item['id'], item]))
          : isPlainRecord(value) && new Map<unknown, unknown>(Object.entries(value))
        if (own.length === 0 || !parts) return [field, { value }]
        return [field, { parts: Object.fromEntries(own.map((name) => [name, { value: parts.get(name) }])) }]
      }),
    ),
  }
}

function planOfPart(plan: Exclude<ChangePlan, string>, name: string): ChangePlan {
  if ('items' in plan) return plan.items
  return (Object.hasOwn(plan.except ?? {}, name) ? plan.except?.[name] : undefined) ?? plan.each
}

type Pair = [name: string, old: unknown, next: unknown]

/** The parts that are not one and the same object in both. Undefined when the later version has no parts. */
function differingParts(before: unknown, after: unknown, plan: Exclude<ChangePlan, string>): Pair[] | undefined {
  const pairs: Pair[] = []
  if ('each' in plan) {
    if (!isPlainRecord(after)) return undefined
    const old = isPlainRecord(before) ? before : {}
    for (const name of Object.keys(after)) if (after[name] !== old[name]) pairs.push([name, old[name], after[name]])
    for (const name of Object.keys(old)) if (!(name in after)) pairs.push([name, old[name], undefined])
    return pairs
  }
  if (!Array.isArray(after)) return undefined
  const { key = 'id' } = plan
  const [old, next] = [Array.isArray(before) ? (before as Item[]) : [], after as Item[]]
  // A list mostly differs in single items, which stand where they stood. Looking all of them up takes many times longer.
  const isAligned = old.length === next.length && next.every((item, i) => item === old[i] || item[key] === old[i]![key])
  if (isAligned) {
    for (let i = 0; i < next.length; i++) if (next[i] !== old[i]) pairs.push([String(next[i]![key]), old[i], next[i]])
    return pairs
  }
  const left = new Map(old.map((item) => [item[key], item]))
  for (const item of next) {
    if (left.get(item[key]) !== item) pairs.push([String(item[key]), left.get(item[key]), item])
    left.delete(item[key])
  }
  for (const [name, item] of left) pairs.push([String(name), item, undefined])
  return pairs
}
