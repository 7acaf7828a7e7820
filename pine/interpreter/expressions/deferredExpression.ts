// A request evaluates its expression on other bars, so it needs to know how each variable in it was defined. That is
// worked out once, from the order of the statements; only captured values are looked at again on each bar.
import { printSimpleSeriesExpression } from '#pine/engine/printSimpleSeriesExpression.ts'
import { isBuiltinVariable } from '#pine/interpreter/builtinVariables.ts'
import { computed, read, type Operand, type Variable } from '#pine/interpreter/Operand.ts'
import type { Definitions, Scope } from '#pine/interpreter/Scope.ts'
import type { UserFunction } from '#pine/interpreter/ScriptModule.ts'
import { namesDeclaredBy, surveyFunction } from '#pine/interpreter/surveyNames.ts'
import type {
  CapturedFunction,
  CapturedNames,
  DeferredExpression,
  ExpressionBinding,
} from '#pine/runtime/requests/DeferredExpression.ts'
import { elementsOf } from '#pine/runtime/values/PineArray.ts'
import { PineMap } from '#pine/runtime/values/PineMap.ts'
import { PineUdtObject } from '#pine/runtime/values/PineUdtObject.ts'
import type { PineValue } from '#pine/runtime/values/PineValue.ts'
import type { Expression, PineNode } from '#pine/syntax/PineAst.ts'
import { childrenOf, dottedNameOf } from '#pine/syntax/walk.ts'

type ValueBinding = Extract<ExpressionBinding, { kind: 'value' }>

/**
 * Names as they are written, dots included, before any scope has resolved them.
 */
interface Mentions {
  readonly variables: Set<string>
  readonly calls: Set<string>
}

/** What `target` is defined by, as things stand here. Scripts without requests need none. */
export function bindExpression(expr: Expression, scope: Scope, target?: Variable): ExpressionBinding | undefined {
  // The capture happens at this moment, so it sees only the definitions that `scope.definitions`
  // holds now. `target` is the variable being defined; a mention of it within its own expression
  // becomes a circular binding.
  return scope.script.hasDeferredArguments ? { kind: 'expression', expr, ...capture(expr, scope, target) } : undefined
}

/**
 * Names are captured once, at compile time. Each read then compares the captured values with those
 * of the last read and hands out the same object for as long as its key stays the same.
 */
export function compileDeferred(expr: Expression, scope: Scope, isInDoubtfulList = false): Operand {
  const place = `${expr.line}_${expr.column}`
  const siteKey = place + scope.script.countSite(`${place} deferred`)
  const names = capture(expr, scope)
  const isListed = scope.run.doubtfulRequests.has(expr)
  const isDoubtful = isListed || isInDoubtfulList
  const serialized = printSimpleSeriesExpression(expr)
  const fixed = { kind: 'deferred_expression', expr, serialized, isDoubtful, ...names } as const
  const captured = findValueBindings(names)
  // A list gets a separate deferred expression for each element when it captures values or is
  // doubtful. Doubt is passed down, so lists within a doubtful list are split as well.
  const elements =
    (captured.length > 0 || isDoubtful) && expr.type === 'ArrayExpression'
      ? expr.elements.map((element) => compileDeferred(element, scope, isDoubtful))
      : undefined
  // Only an expression that is itself listed gets this operand; an element that merely inherits
  // the doubt does not. It is evaluated when `readOnChart` is called, not when the request is
  // built.
  const onChart = isListed ? scope.compile(expr) : undefined
  const readOnChart = onChart && (() => read(onChart))
  let latest: DeferredExpression | undefined
  let latestValues: PineValue[] = []
  // Objects never count as unchanged, because their contents can change while the reference stays
  // the same. They go on to the key, which looks at their elements. NaN fails this comparison too,
  // but gives the same key again.
  const isUnchanged = ({ value }: ValueBinding, index: number) => isScalar(value) && value === latestValues[index]
  return computed(() => {
    // With nothing captured, `every` is true for the empty list, so the first object made is kept
    // from then on.
    if (latest && captured.every(isUnchanged)) return latest
    latestValues = captured.map(({ value }) => value)
    // A captured 14 enters the key as "number 14" and the text 14 as "string 14", so the two stay
    // apart.
    const cacheKey = `${siteKey} ${JSON.stringify(latestValues.map(sanitizeBindingForCache))}`
    if (latest?.cacheKey !== cacheKey) {
      latest = {
        ...fixed,
        cacheKey,
        readOnChart,
        elements: elements?.map((element) => read(element) as DeferredExpression),
      }
    }
    return latest
  })
}

/**
 * Functions are captured through a queue, so the maps that `captureNames` returns are complete
 * only after the last step has run.
 */
function capture(expr: Expression, scope: Scope, target?: Variable): CapturedNames {
  const capturedFunctions = new Map<UserFunction, CapturedFunction>()
  const pending: (() => void)[] = []

  const captureNames = ({ variables, calls }: Mentions, within: Scope) => {
    const bindings = new Map<string, ExpressionBinding>()
    const functions = new Map<string, CapturedFunction>()
    for (const name of variables) {
      // Names always resolve in `within`, but their definitions come from the requesting scope,
      // even for names in a called function. A name without a binding is left out.
      const binding = bindingOf(name, within, scope.definitions, target)
      if (binding) bindings.set(name, binding)
    }
    // Functions are captured one after the other, since they may call one another in a ring or a long chain.
    for (const name of calls) {
      const called = within.findFunction(name)
      // A dotted built-in comes before a library function of the same name, as it does when the
      // call itself is compiled.
      const isHidden = name.includes('.') && scope.script.builtins.has(name)
      if (called && !isHidden) pending.push(() => functions.set(name, captureFunction(called)))
    }
    return { bindings, functions }
  }

  const captureFunction = (called: UserFunction) => {
    // Each function is captured once per request expression. If `f` calls `g` and `g` calls `f`,
    // the last step finds `f` here and links to the same object, which closes the ring.
    if (!capturedFunctions.has(called)) {
      const names = captureNames(findOuterMentions(called, scope), scope.openCall(called))
      capturedFunctions.set(called, { declaration: called.declaration, ...names })
    }
    return capturedFunctions.get(called)!
  }

  const names = captureNames(findMentions(expr, new Set()), scope)
  // The loop also reaches steps that are pushed while it runs, so it ends when no new function
  // turns up.
  for (const step of pending) step()
  return names
}

function bindingOf(
  name: string,
  scope: Scope,
  definitions: Definitions | undefined,
  target: Variable | undefined,
): ExpressionBinding | undefined {
  const imported = scope.module.findImportedVariable(name)
  if (imported) return followValue(scope.global(imported.name, imported.module))
  const enumObject = scope.module.enums.get(name)
  // An enum counts only where no script variable has its name. Any other name unknown to the
  // script gives undefined.
  if (!scope.isScriptVariable(name)) return enumObject && { kind: 'value', value: enumObject }
  const variable = scope.findLocal(name) ?? scope.global(name)
  // This test must come before the search below, which could otherwise find an earlier definition
  // of the same variable.
  if (variable === target) return { kind: 'circular' }
  let entry = definitions
  // Stops at the first entry for this variable on the way back through the chain. If there is
  // none, or it has no binding, the variable's value is followed instead.
  while (entry && entry.variable !== variable) entry = entry.earlier
  if (!entry && isBuiltinVariable(name)) return undefined
  return entry?.binding ?? followValue(variable)
}

function followValue(variable: Variable): ValueBinding {
  return {
    kind: 'value',
    // A getter, so that every access sees the variable's present value. A plain property would
    // freeze the value from the time of the capture.
    get value() {
      return variable.value
    },
  }
}

/** The function's own names are left out: a script variable of the same name has nothing to do with them. */
function findOuterMentions(called: UserFunction, { script }: Scope): Mentions {
  const { declaration } = called
  // A name that is also declared above the function stays in the search, because the body may read
  // the outer value before its own declaration.
  const ownNames = [...surveyFunction(declaration).declaredNames].filter(
    (name) => !script.isDeclaredAbove(name, called),
  )
  return findMentions(declaration, new Set([...declaration.params.map(({ name }) => name), ...ownNames]))
}

function findMentions(root: PineNode, ownNames: Set<string>): Mentions {
  const mentions = { variables: new Set<string>(), calls: new Set<string>() }
  const visit = (node: PineNode) => {
    if (node.type === 'Identifier' && !ownNames.has(node.name)) mentions.variables.add(node.name)
    if (node.type === 'MemberExpression') mentions.variables.add(dottedNameOf(node) ?? '')
    if (node.type === 'FunctionCall') mentions.calls.add(dottedNameOf(node.callee) ?? '')
    // The callee is not visited, so `f(x)` gives the call `f` and the variable `x`, but no
    // variable `f`.
    for (const child of node.type === 'FunctionCall' ? node.args : childrenOf(node)) visit(child)
    // Names are added after the children, so in `x = x + 1` the `x` on the right still counts as
    // an outer mention, while later ones do not.
    for (const name of namesDeclaredBy(node)) ownNames.add(name)
  }
  visit(root)
  return mentions
}

/**
 * The set grows while it is walked and holds each member once, so rings of functions come to an
 * end. The order of the result is fixed, which lets `latestValues` be matched by index.
 */
function findValueBindings(root: CapturedNames): ValueBinding[] {
  const found = new Set<ValueBinding>()
  const reached = new Set([root])
  for (const { bindings, functions } of reached) {
    for (const called of functions.values()) reached.add(called)
    for (const binding of bindings.values()) {
      if (binding.kind === 'value') found.add(binding)
      else if (binding.kind === 'expression') reached.add(binding)
    }
  }
  return [...found]
}

function isScalar(value: PineValue): boolean {
  return value === null || typeof value !== 'object'
}

/** A request cannot look deeper into a collection than its elements, so neither does its key. */
function sanitizeBindingForCache(value: PineValue): string | string[] {
  const describe = (element: PineValue) =>
    typeof element === 'object' ? (element ? '{}' : 'na') : `${typeof element} ${element}`
  // Keys and values alternate: a map from "a" to 1 gives "string a", "number 1".
  if (value instanceof PineMap) return [...value.entries].flat().map(describe)
  // An object is described by its field values and a list by its elements; whatever has no
  // elements is described as a single value.
  return (value instanceof PineUdtObject ? value.values : elementsOf(value))?.map(describe) ?? describe(value)
}
