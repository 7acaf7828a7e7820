// What conditions say of each stock, by its index: it holds, it fails, or a value is missing and nobody knows. Groups
// follow the usual logic of three values, so that a missing value decides only what it can't change.
import type { GroupOp } from '#packages/core/canvas/conditions.ts'

export type Verdicts = Uint8Array

export const FAILS = 0
export const UNKNOWN = 1
export const HOLDS = 2

export function verdictOf(holds: boolean | undefined): number {
  if (holds === undefined) return UNKNOWN
  return holds ? HOLDS : FAILS
}

/** Of at least one member. "not" holds where none of them does. */
export function combine(op: GroupOp, members: readonly Verdicts[], needed = 1): Verdicts {
  const count = op === 'all' ? members.length : op === 'atLeast' ? needed : 1
  const combined = new Uint8Array(members[0]!.length)
  for (let index = 0; index < combined.length; index++) {
    let [holding, unknown] = [0, 0]
    for (const member of members) {
      if (member[index] === HOLDS) holding++
      else if (member[index] === UNKNOWN) unknown++
    }
    const verdict = holding >= count ? HOLDS : holding + unknown >= count ? UNKNOWN : FAILS
    combined[index] = op === 'not' ? HOLDS - verdict : verdict
  }
  return combined
}
