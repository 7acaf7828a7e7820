/*
 * Builds the `map.*` built-ins from one record of operations. Binding a call creates an allowance
 * on the run's budgets under the function's name, and the handler then passes the map, key and
 * value to the operation with that allowance. `put`, `copy` and `to_array` reserve their cells
 * before they change or copy anything, so a refused reservation leaves the map as it was.
 */
import { builtin, pure, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { Allowance } from './Allowance.ts'
import { PineArray } from './PineArray.ts'
import { PineMap } from './PineMap.ts'
import type { PineValue } from './PineValue.ts'

/** A pair is one element of the list and an array of two. */
const CELLS_PER_PAIR = 3

type Operation = (map: PineMap, given: { key: PineValue; value: PineValue }, allowance: Allowance) => PineValue | void

const OPERATIONS: Record<string, Operation> = {
  put(map, { key, value }, allowance) {
    // Replacing the value of a key that is present adds no entry, so nothing is reserved for it.
    if (!map.entries.has(key)) allowance.reserveCells(1)
    map.put(key, value)
  },
  get: ({ entries }, { key, value: fallback }) => (entries.has(key) ? entries.get(key) : fallback),
  remove: ({ entries }, { key }) => entries.delete(key),
  contains: ({ entries }, { key }) => entries.has(key),
  size: ({ entries }) => entries.size,
  clear: ({ entries }) => entries.clear(),
  keys: ({ entries }, _, allowance) => allowance.array([...entries.keys()]),
  values: ({ entries }, _, allowance) => allowance.array([...entries.values()]),
  copy({ entries }, _, allowance) {
    allowance.reserveCells(entries.size)
    return new PineMap(new Map(entries))
  },
  to_array({ entries }, _, allowance) {
    // A map of 4 entries reserves 12 cells: 4 for the outer list and 8 for the pairs.
    allowance.reserveCells(entries.size * CELLS_PER_PAIR)
    return new PineArray(Array.from(entries, (pair) => new PineArray(pair)))
  },
}

/** Something that is no map is treated like an empty one. */
export function registerMapFunctions(): PineBuiltinTable {
  const table: PineBuiltinTable = { 'map.new': pure([], () => new PineMap()) }
  for (const [member, operate] of Object.entries(OPERATIONS)) {
    const name = `map.${member}`
    table[name] = builtin(['id|map', 'key', 'value|fallback'], ({ run }) => {
      const allowance = new Allowance(run.budgets, name)
      // An omitted key or value arrives as null, so `get` without a fallback gives null for an
      // absent key.
      return (map, key = null, value = null) =>
        operate(map instanceof PineMap ? map : new PineMap(), { key, value }, allowance)
    })
  }
  return table
}
