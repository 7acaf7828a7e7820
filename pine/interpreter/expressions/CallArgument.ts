import { read, type Operand, type Variable } from '#pine/interpreter/Operand.ts'
import type { ExpressionBinding } from '#pine/runtime/requests/DeferredExpression.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'

/** One written argument of a call, compiled in the caller's scope. */
export interface CallArgument {
  /** Absent for a positional argument. */
  readonly name: string | undefined
  readonly operand: Operand
  /** The history of the variable that was written as the argument. */
  readonly history?: Variable['history']
  /** The binding is present only in scripts that make requests. */
  readonly binding?: ExpressionBinding
}

/**
 * Returns a function that evaluates the arguments in written order and returns their values by position.
 * `positions` comes from `matchArguments`. The list is reused: a call site is never entered while it runs, because
 * even a recursive function is compiled anew for each level.
 */
export function gatherArguments(args: readonly CallArgument[], positions: readonly number[]): () => PineArgument[] {
  const values = Array<PineArgument>(positionCount(positions)).fill(undefined)
  const changing: { operand: Operand; position: number }[] = []
  for (const [written, { operand }] of args.entries()) {
    const position = positions[written]!
    if (!operand.isConstant) changing.push({ operand, position })
    else if (position >= 0) values[position] = read(operand)
  }
  return () => {
    for (const { operand, position } of changing) {
      const value = read(operand)
      if (position >= 0) values[position] = value
    }
    return values
  }
}

export function namesOf(args: readonly { readonly name?: string | undefined }[]): (string | undefined)[] {
  return args.map(({ name }) => name)
}

function positionCount(positions: readonly number[]): number {
  return positions.reduce((count, position) => Math.max(count, position + 1), 0)
}
