// Decides what a call means. Most calls are decided once, by their name; methods by the value that they are called on.
import { UNDEFINED_FUNCTION } from '#packages/core/scripts/PineScriptResult.ts'
import { computed, read, stored, Variable, type Evaluate, type Operand } from '#pine/interpreter/Operand.ts'
import type { Scope } from '#pine/interpreter/Scope.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { DRAWING_TAG_NAMESPACES } from '#pine/runtime/outputs/drawingObjects.ts'
import { matchArguments, shapeOfCall, type PineBuiltin } from '#pine/runtime/PineBuiltin.ts'
import { PineArray } from '#pine/runtime/values/PineArray.ts'
import { PineMap } from '#pine/runtime/values/PineMap.ts'
import { PineUdtObject, type UdtType } from '#pine/runtime/values/PineUdtObject.ts'
import { fromResult, isPineMatrix, isTagged, type PineValue } from '#pine/runtime/values/PineValue.ts'
import type { FunctionCall, MemberExpression } from '#pine/syntax/PineAst.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'
import { gatherArguments, namesOf, type CallArgument } from './CallArgument.ts'
import { compileUserCall } from './compileUserCall.ts'
import { bindExpression, compileDeferred } from './deferredExpression.ts'
import { compileArrayNew, compileObjectCopy, compileObjectNew } from './objects.ts'

/** What decides which method a value has: its user-defined type, or the namespaces to try, separated by blanks. */
type ReceiverKind = UdtType | string

/** A polyline's id is a number, and a drawing's variable is often still na. */
const NUMBER_NAMESPACES = 'line label box table'
const OTHER_NAMESPACES = 'line label box table linefill array map'
const COLLECTION_NAMESPACES: ReadonlySet<ReceiverKind> = new Set(['array', 'map', 'matrix'])

export function compileCall(node: FunctionCall, scope: Scope): Operand {
  if (scope.run.barCount > 0) return computed(resolveCall(node, scope))
  return computed(() => {
    throw new PineRuntimeError('当前K线不存在', node)
  })
}

function resolveCall(node: FunctionCall, scope: Scope): Evaluate {
  const { callee } = node
  const name = dottedNameOf(callee) ?? ''
  const userFunction = scope.findFunction(name)
  const builtin = scope.script.builtins.get(name)
  // A script's own `change` comes before the bare alias, but a library imported as `ta` only adds to that namespace.
  if (builtin && (!userFunction || name.includes('.'))) {
    const args = compileArguments(node, scope, builtin)
    const isMethodToo = callee.type === 'Identifier' && scope.script.methodNames.has(name)
    return isMethodToo
      ? compileCallOnFirstArgument(name, args, node, scope, builtin)
      : compileBuiltinCall(name, builtin, args, node, scope)
  }

  const args = compileArguments(node, scope)
  if (userFunction) return compileUserCall(userFunction, args, node, scope)
  if (callee.type !== 'MemberExpression') return compileCallOnFirstArgument(name, args, node, scope)
  if (name === 'array.new' && callee.typeArgs) return compileArrayNew(args, scope)

  const type = scope.script.udtTypes.get(dottedNameOf(callee.object) ?? '')
  if (type && callee.property === 'new') return compileObjectNew(type, args, node, scope)
  if (type && callee.property === 'copy') return compileObjectCopy(args, scope)
  return compileMethodCall(name || callee.property, callee, args, node, scope)
}

function compileArguments({ args }: FunctionCall, scope: Scope, builtin?: PineBuiltin): CallArgument[] {
  const deferred = builtin?.deferred
  const deferredPosition = deferred && matchArguments(builtin, [deferred])[0]
  const positions = deferred ? matchArguments(builtin, namesOf(args)) : []
  return args.map(({ name, value }, written) => {
    if (deferred && positions[written] === deferredPosition) return { name, operand: compileDeferred(value, scope) }
    const operand = scope.compile(value)
    return {
      name,
      operand,
      history: operand.cell?.history,
      binding: builtin ? undefined : bindExpression(value, scope),
    }
  })
}

/** Calls with up to three arguments in their natural order, which is most of them, need no list. */
function compileBuiltinCall(
  name: string,
  builtin: PineBuiltin,
  args: readonly CallArgument[],
  node: FunctionCall,
  { script, run: { budgets } }: Scope,
): Evaluate {
  const names = namesOf(args)
  const positions = matchArguments(builtin, names)
  const handler = script.bindBuiltin(name, builtin, node, shapeOfCall(names))
  const [a, b, c] = args.map(({ operand }) => operand)
  if (a && args.length <= 3 && positions.every((position, written) => position === written)) {
    return () => {
      budgets.checkTimeout(node)
      if (!b) return fromResult(handler(read(a)))
      return fromResult(c ? handler(read(a), read(b), read(c)) : handler(read(a), read(b)))
    }
  }
  const gather = gatherArguments(args, positions)
  return () => {
    budgets.checkTimeout(node)
    return fromResult(handler(...gather()))
  }
}

/** `f(list, 2)` reaches the method `f` that the script declared for arrays, or else the built-in of that name. */
function compileCallOnFirstArgument(
  name: string,
  args: CallArgument[],
  node: FunctionCall,
  scope: Scope,
  builtin?: PineBuiltin,
): Evaluate {
  const receiverIndex = args.findIndex((arg) => arg.name === undefined)
  return dispatchOnReceiver(args, receiverIndex, (kind, evaluatedArgs) => {
    const typeName = typeof kind !== 'string' ? kind.name : COLLECTION_NAMESPACES.has(kind) ? kind : undefined
    const method = typeName === undefined ? undefined : scope.findFunction(`${typeName}.${name}`)
    if (method?.declaration.isMethod) return compileUserCall(method, evaluatedArgs, node, scope)
    return builtin ? compileBuiltinCall(name, builtin, evaluatedArgs, node, scope) : undefinedCall(name, scope)
  })
}

/** The receiver is evaluated after the arguments, and handed over in front of them. */
function compileMethodCall(
  name: string,
  { object, property }: MemberExpression,
  args: CallArgument[],
  node: FunctionCall,
  scope: Scope,
): Evaluate {
  const receiver = { name: undefined, operand: scope.compile(object) }
  return dispatchOnReceiver([...args, receiver], args.length, (kind, evaluatedArgs) => {
    const withReceiver = [evaluatedArgs.at(-1)!, ...evaluatedArgs.slice(0, -1)]
    const isObject = typeof kind !== 'string'
    const qualifiedNames = (isObject ? [kind.name] : kind.split(' ')).map((namespace) => `${namespace}.${property}`)
    for (const qualifiedName of isObject ? [] : qualifiedNames) {
      const builtin = scope.script.builtins.get(qualifiedName)
      if (builtin) return compileBuiltinCall(qualifiedName, builtin, withReceiver, node, scope)
    }
    const method = qualifiedNames.map((qualifiedName) => scope.findFunction(qualifiedName)).find(Boolean)
    if (!method && isObject && property === 'copy') return compileObjectCopy(withReceiver, scope)
    const found = method ?? scope.findFunction(property)
    return found ? compileUserCall(found, withReceiver, node, scope) : undefinedCall(name, scope)
  })
}

/**
 * Evaluates all arguments, and then runs the call that `compileFor` makes for the kind of the receiver. That is
 * compiled once for each kind, on arguments that stand for the values already evaluated.
 */
function dispatchOnReceiver(
  args: readonly CallArgument[],
  receiverIndex: number,
  compileFor: (kind: ReceiverKind, evaluatedArgs: CallArgument[]) => Evaluate,
): Evaluate {
  const slots = args.map(({ operand }) => ({ operand, cell: new Variable() }))
  const evaluatedArgs = args.map((arg, index) => ({ ...arg, operand: stored(slots[index]!.cell) }))
  const receiver = slots[receiverIndex]?.cell ?? new Variable()
  const calls = new Map<ReceiverKind, Evaluate>()
  return () => {
    for (const { operand, cell } of slots) cell.value = read(operand)
    const kind = kindOf(receiver.value)
    let call = calls.get(kind)
    if (!call) calls.set(kind, (call = compileFor(kind, evaluatedArgs)))
    return call()
  }
}

function kindOf(value: PineValue): ReceiverKind {
  if (value instanceof PineArray) return 'array'
  if (value instanceof PineUdtObject) return value.type
  if (value instanceof PineMap) return 'map'
  if (isPineMatrix(value)) return 'matrix'
  // A plain list serves as an array, so that `str.split(text, ",").size()` works.
  if (Array.isArray(value)) return 'array'
  if (isTagged(value)) return DRAWING_TAG_NAMESPACES.get(value.tag) ?? OTHER_NAMESPACES
  return typeof value === 'number' ? NUMBER_NAMESPACES : OTHER_NAMESPACES
}

function undefinedCall(name: string, { run }: Scope): Evaluate {
  const message = `${UNDEFINED_FUNCTION}: ${name}`
  return () => {
    run.events.addLog('warn', message)
    return null
  }
}
