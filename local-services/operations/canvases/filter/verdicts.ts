// What conditions say of each stock, by its index: it holds, it fails, or a value is missing and nobody knows. Groups
// follow the usual logic of three values, so that a missing value decides only what it can change.
import type { GroupOp } from '#packages/core/canvas/conditions.ts'

export type Verdicts = Uint8Array

/** They rise, so "all" takes the lowest of its members and "any" the highest. */
export const FAILS = 0
export const UNKNOWN = 1
export const HOLDS = 2

export function verdictOf(holds: boolean | undefined): number {
  if (holds === undefined) return UNKNOWN
  return holds ? HOLDS : FAILS
}

/** Of at least one member. "not" holds where none of them does. */
export function combine(op: GroupOp, members: readonly Verdicts[], needed = 1): Verdicts {
  if (op === 'atLeast') return countHolding(members, needed)
  const combined = Uint8Array.from(members[0]!)
  for (const member of members) {
    for (let index = 0; index < combined.length; index++) {
      const verdict = member[index]!
      if (op === 'all' ? verdict < combined[index]! : verdict > combined[index]!) combined[index] = verdict
    }
  }
  return op === 'not' ? combined.map((verdict) => HOLDS - verdict) : combined
}

function countHolding(members: readonly Verdicts[], needed: number): Verdicts {
  return members[0]!.map((_, index) => {
    let [holding, unknown] = [0, 0]
    for (const member of members) {
      if (member[index] === HOLDS) holding++
      else if (member[index] === UNKNOWN) unknown++
    }
    return holding >= needed ? HOLDS : holding + unknown >= needed ? UNKNOWN : FAILS
  })
}
