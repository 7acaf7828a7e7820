// The calls that depend on the types which a script declares, and so cannot stand in the table of built-ins.
import { read, toNumber, type Evaluate, type Operand } from '#pine/interpreter/Operand.ts'
import type { Scope } from '#pine/interpreter/Scope.ts'
import type { ScriptModule, ScriptType } from '#pine/interpreter/ScriptModule.ts'
import { matchArguments, type ParameterNames } from '#pine/runtime/PineBuiltin.ts'
import { PineArray } from '#pine/runtime/values/PineArray.ts'
import { CELLS_PER_FIELD, PineUdtObject } from '#pine/runtime/values/PineUdtObject.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'
import type { Expression, SourcePosition } from '#pine/syntax/PineAst.ts'
import { walk } from '#pine/syntax/walk.ts'
import { gatherArguments, namesOf, type CallArgument } from './CallArgument.ts'
import { reserveCall } from './compileUserCall.ts'

/** Compiles `array.new<Point>(size, initial_value)`. */
export function compileArrayNew(args: readonly CallArgument[], { run }: Scope): Evaluate {
  const gather = gatherFor(['size', 'initial_value'], args)
  return () => {
    const [wantedSize = 0, initialValue = null] = gather()
    const size = Math.max(0, Math.floor(toNumber(wantedSize)) || 0)
    run.budgets.reserveCollectionCells(size, 'array.new')
    return PineArray.filled(size, initialValue)
  }
}

/** `Point.new(…)`. A field that is not given takes its default value, which is evaluated for each object. */
export function compileObjectNew(
  type: ScriptType,
  args: readonly CallArgument[],
  position: SourcePosition,
  scope: Scope,
): Evaluate {
  const { script, run } = scope
  const gather = gatherFor([...type.fieldIndexes.keys()], args)
  const defaults = type.fields.map(
    ({ defaultValue }) => defaultValue && compileDefault(defaultValue, type.module, position, scope),
  )
  return () => {
    run.budgets.checkTimeout(position)
    const given = gather()
    run.budgets.reserveCollectionCells(type.fields.length * CELLS_PER_FIELD, 'udt.new')
    const values = type.fields.map(({ typeAnnotation }, index) => {
      const value = given[index]
      return script.v6CoerceBoolNa(value === undefined ? (defaults[index]?.() ?? null) : value, typeAnnotation)
    })
    return new PineUdtObject(type, values)
  }
}

/** Compiles `Point.copy(point)` and `point.copy()`. */
export function compileObjectCopy(args: readonly CallArgument[], { run }: Scope): Evaluate {
  const gather = gatherFor(['id'], args)
  const reserveCells = (count: number) => run.budgets.reserveCollectionCells(count, 'udt.copy')
  return () => {
    const [object] = gather()
    return object instanceof PineUdtObject ? object.copy(reserveCells) : null
  }
}

function gatherFor(params: ParameterNames, args: readonly CallArgument[]): () => PineArgument[] {
  return gatherArguments(args, matchArguments({ params }, namesOf(args)))
}

/** A default value may make an object of its own type, so it is compiled and limited like a function's body. */
function compileDefault(node: Expression, module: ScriptModule, position: SourcePosition, scope: Scope): Evaluate {
  let operand: Operand | undefined
  return () => {
    if (!operand) {
      reserveCall(scope, position, countNodes(node))
      operand = scope.openModule(module).compile(node)
    }
    return read(operand)
  }
}

function countNodes(node: Expression): number {
  let count = 0
  walk(node, () => {
    count++
  })
  return count
}
