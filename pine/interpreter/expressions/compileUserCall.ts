import { readInto, valueOfStatement, Variable, type Evaluate, type Operand } from '#pine/interpreter/Operand.ts'
import { SERIES_LIMIT_MESSAGE } from '#pine/interpreter/run/RunBudgets.ts'
import type { Scope } from '#pine/interpreter/Scope.ts'
import type { UserFunction } from '#pine/interpreter/ScriptModule.ts'
import { compileBlock } from '#pine/interpreter/statements/blocks.ts'
import { namesDeclaredBy, surveyFunction } from '#pine/interpreter/surveyNames.ts'
import { MAX_CALL_DEPTH } from '#pine/limits.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { matchArguments } from '#pine/runtime/PineBuiltin.ts'
import type { FunctionDeclaration, NaLiteral, SourcePosition } from '#pine/syntax/PineAst.ts'
import { namesOf, type CallArgument } from './CallArgument.ts'
import { bindExpression } from './deferredExpression.ts'

/** What one compiled node of a body takes, in cells of 8 bytes. */
const CELLS_PER_NODE = 40

const NA: NaLiteral = { type: 'NaLiteral', line: 0, column: 0 }

interface Transfer {
  readonly from: Operand
  readonly to: Variable
}

/**
 * Each place that calls a function gets its own copy of the body, and so its own variables, their history and the
 * memory of the built-ins called there. The copy is made at the first call: ahead of time, a recursive function would
 * have no end of them.
 */
export function compileUserCall(
  userFunction: UserFunction,
  args: readonly CallArgument[],
  position: SourcePosition,
  caller: Scope,
): Evaluate {
  const { budgets } = caller.run
  let instance: Evaluate | undefined
  const definitions = caller.definitions
  return () => {
    budgets.checkTimeout(position)
    if (!instance) {
      reserveCall(caller, position, surveyFunction(userFunction.declaration).nodeCount)
      const scope = caller.openCall(userFunction)
      scope.definitions = definitions
      instance = instantiate(userFunction, args, scope)
    }
    return instance()
  }
}

/** Makes room for a further copy of `nodeCount` nodes, or throws when calls go too deep or take too much memory. */
export function reserveCall(caller: Scope, position: SourcePosition, nodeCount: number): void {
  if (caller.depth >= MAX_CALL_DEPTH)
    throw new PineRuntimeError(`Maximum call stack depth exceeded (${MAX_CALL_DEPTH})`, position)
  if (!caller.run.budgets.reserveSeriesCells(nodeCount * CELLS_PER_NODE))
    throw new PineRuntimeError(SERIES_LIMIT_MESSAGE, position)
}

function instantiate({ declaration }: UserFunction, args: readonly CallArgument[], scope: Scope): Evaluate {
  const { writtenNames } = surveyFunction(declaration)
  const positions = matchArguments({ params: declaration.params.map(({ name }) => name) }, namesOf(args))
  const defaults: Transfer[] = []
  const parameters = declaration.params.map(({ name, defaultValue = NA }, position) => {
    const arg = args[positions.indexOf(position)]
    // A default value sees the parameters before it.
    const fallback = arg ? undefined : scope.compile(defaultValue)
    const binding = arg ? arg.binding : bindExpression(defaultValue, scope)
    const history = arg ? arg.history : fallback?.cell?.history
    const variable = scope.declare(name, writtenNames.has(name) ? undefined : history)
    scope.define(variable, binding)
    if (fallback) defaults.push({ from: fallback, to: variable })
    return variable
  })
  // An argument that no parameter takes is still evaluated.
  const given = args.map(({ operand }, written): Transfer => ({
    from: operand,
    to: parameters[positions[written]!] ?? new Variable(),
  }))
  const transfers = [...given, ...defaults]
  const body = compileBlock(declaration.body, scope)
  const shadowed = findShadowed(declaration, scope)
  return () => {
    for (const { from, to } of transfers) {
      readInto(to, from)
    }
    for (const { outer, own } of shadowed) if (!own.isPersistent) own.copy(outer)
    // A `break` that has no loop within the body is thrown, so the body gives no signal.
    const value = body()
    return typeof value === 'symbol' ? null : valueOfStatement(value)
  }
}

/**
 * Variables that the function declares only in its blocks, under a name that already means something above it. A call
 * that runs none of those blocks reads the outer value.
 */
function findShadowed(declaration: FunctionDeclaration, scope: Scope): { outer: Variable; own: Variable }[] {
  const alwaysOwn = new Set([
    ...declaration.params.map(({ name }) => name),
    ...declaration.body.flatMap(namesDeclaredBy),
  ])
  return [...surveyFunction(declaration).declaredNames].flatMap((name) => {
    const own = alwaysOwn.has(name) || !scope.isKnownAbove(name) ? undefined : scope.findLocal(name)
    return own ? [{ outer: scope.global(name), own }] : []
  })
}
