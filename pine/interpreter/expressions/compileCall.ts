// Decides what a call means. Most calls are decided once, by their name; methods by the value that they are called on.
import { UNDEFINED_FUNCTION } from '#packages/core/scripts/PineScriptResult.ts'
import { isBuiltinVariable } from '#pine/interpreter/builtinVariables.ts'
import {
  calculated,
  computed,
  read,
  stored,
  Variable,
  withCell,
  type Evaluate,
  type Operand,
} from '#pine/interpreter/Operand.ts'
import type { Scope } from '#pine/interpreter/Scope.ts'
import type { ScriptModule, ScriptType } from '#pine/interpreter/ScriptModule.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { DRAWING_TAG_NAMESPACES } from '#pine/runtime/outputs/drawingObjects.ts'
import { matchArguments, shapeOfCall, type PineBuiltin } from '#pine/runtime/PineBuiltin.ts'
import { PineArray } from '#pine/runtime/values/PineArray.ts'
import { PineMap } from '#pine/runtime/values/PineMap.ts'
import { PineUdtObject } from '#pine/runtime/values/PineUdtObject.ts'
import { fromResult, isPineMatrix, isTagged, type PineValue } from '#pine/runtime/values/PineValue.ts'
import type { FunctionCall, MemberExpression } from '#pine/syntax/PineAst.ts'
import { TYPE_KEYWORDS } from '#pine/syntax/tokens.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'
import { gatherArguments, namesOf, type CallArgument } from './CallArgument.ts'
import { compileUserCall } from './compileUserCall.ts'
import { bindExpression, compileDeferred } from './deferredExpression.ts'
import { compileArrayNew, compileObjectCopy, compileObjectNew } from './objects.ts'

/** What decides which method a value has: its user-defined type, or the namespaces to try, separated by blanks. */
type ReceiverKind = ScriptType | string

/** A polyline's id is a number, and a drawing's variable is often still na. */
const NUMBER_NAMESPACES = 'line label box table'
const OTHER_NAMESPACES = 'line label box table linefill array map'
const COLLECTION_NAMESPACES: ReadonlySet<ReceiverKind> = new Set(['array', 'map', 'matrix'])

/** A library's own plots, alerts and orders don't run. */
const SILENT_IN_LIBRARY =
  /^(?:plot(?:shape|char|arrow|candle|bar)?|bgcolor|barcolor|fill|hline|alert|alertcondition|strategy\.(?:entry|order|exit|exit_pct|close|close_all|cancel|cancel_all|risk\..+))$/

export function compileCall(node: FunctionCall, scope: Scope): Operand {
  if (scope.run.barCount > 0) return compileElementRead(node, scope) ?? computed(resolveCall(node, scope))
  return computed(() => {
    throw new PineRuntimeError('当前K线不存在', node)
  })
}

function resolveCall(node: FunctionCall, scope: Scope): Evaluate {
  const { callee } = node
  const name = dottedNameOf(callee) ?? ''
  const userFunction = scope.findFunction(name)
  const builtin = scope.script.builtins.get(name)
  if (scope.isSilent && !userFunction && SILENT_IN_LIBRARY.test(name)) return () => null
  // A script's own `change` comes before the bare alias, but a library imported as `ta` only adds to that namespace.
  if (builtin && (!userFunction || name.includes('.'))) {
    const args = compileArguments(node, scope, builtin)
    const isMethodToo = callee.type === 'Identifier' && scope.script.methodNames.has(name)
    return isMethodToo
      ? compileCallOnFirstArgument({ name, module: scope.module, builtin }, args, node, scope)
      : compileBuiltinCall(name, builtin, args, node, scope)
  }

  const args = compileArguments(node, scope)
  if (userFunction) return compileUserCall(userFunction, args, node, scope)
  if (callee.type !== 'MemberExpression')
    return compileCallOnFirstArgument({ name, module: scope.module }, args, node, scope)
  if (name === 'array.new' && callee.typeArgs) return compileArrayNew(args, scope)

  const { property } = callee
  const objectName = dottedNameOf(callee.object)
  const type = scope.module.types.get(objectName ?? '')
  if (type && property === 'new') return compileObjectNew(type, args, node, scope)
  if (type && property === 'copy') return compileObjectCopy(args, scope)
  if (objectName === undefined || isValueName(objectName, scope))
    return compileMethodCall(name || property, callee, args, node, scope)
  // An alias leads to its library or to na: `L.f(x)` must never reach the script's own `f`, nor `Piont.new()` a line.
  const library = scope.module.imports.get(objectName)
  return library
    ? compileCallOnFirstArgument({ name: property, module: library }, args, node, scope)
    : undefinedCall(name, node, scope)
}

/** Whether a dotted name stands for a value, on which a method can be called. */
function isValueName(name: string, scope: Scope): boolean {
  const { script, module } = scope
  return (
    scope.isWithinVariable(name) ||
    isBuiltinVariable(name) ||
    script.builtins.has(name) ||
    module.enums.has(name.slice(0, name.lastIndexOf('.')))
  )
}

/**
 * Reading an element, as `array.get(list, i)` or `list.get(i)`, is what loops do most. It goes straight into the cell
 * of the result, which takes a third of the time of a call. Whatever is no array gets the ordinary call.
 */
function compileElementRead(node: FunctionCall, scope: Scope): Operand | undefined {
  const { callee, args } = node
  if (callee.type !== 'MemberExpression' || callee.property !== 'get' || args.some((arg) => arg.name)) return undefined
  const objectName = dottedNameOf(callee.object) ?? ''
  const isPlain = objectName === 'array' && args.length === 2 && !scope.isScriptVariable('array')
  if (!isPlain && !(args.length === 1 && scope.isWithinVariable(objectName))) return undefined

  const written = compileArguments(node, scope)
  const list = isPlain ? written[0]! : { name: undefined, operand: scope.compile(callee.object) }
  const index = written.at(-1)!
  const [listForCall, indexForCall] = [new Variable(), new Variable()]
  const evaluated = [
    { ...list, operand: stored(listForCall) },
    { ...index, operand: stored(indexForCall) },
  ]
  const call = isPlain
    ? compileBuiltinCall('array.get', scope.script.builtins.get('array.get')!, evaluated, node, scope)
    : compileMethodCall(`${objectName}.get`, callee, evaluated.slice(1), node, scope)
  const { cell: listCell, refresh: refreshList } = withCell(list.operand)
  const { cell: indexCell, refresh: refreshIndex } = withCell(index.operand)
  // The arguments are evaluated as they are written, and the receiver of a method last.
  const [refreshFirst, refreshLast] = isPlain ? [refreshList, refreshIndex] : [refreshIndex, refreshList]
  let knownList: PineValue | undefined
  let items: PineValue[] | undefined
  return calculated((result) => () => {
    refreshFirst?.()
    refreshLast?.()
    if (listCell.other !== knownList) {
      knownList = listCell.other
      items = knownList instanceof PineArray ? knownList.items : undefined
    }
    const position = indexCell.number | 0
    if (items !== undefined && position >= 0 && position < items.length && position === indexCell.number) {
      const element = items[position]!
      if (typeof element === 'number') result.setKnownNumber(element)
      else result.value = element
      return
    }
    listForCall.copy(listCell)
    indexForCall.copy(indexCell)
    result.value = call()
  })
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
  { script, module, run: { budgets } }: Scope,
): Evaluate {
  const names = namesOf(args)
  const positions = matchArguments(builtin, names)
  const handler = script.bindBuiltin(name, builtin, { ...node, libraryPath: module.path }, shapeOfCall(names))
  const [a, b, c] = args.map(({ operand }) => operand)
  if (a && args.length <= 3 && positions.every((position, written) => position === written)) {
    return () => {
      budgets.checkTimeout(node)
      try {
        if (!b) return fromResult(handler(read(a)))
        return fromResult(c ? handler(read(a), read(b), read(c)) : handler(read(a), read(b)))
      } catch (failure) {
        throw failureAt(failure, node, module)
      }
    }
  }
  const gather = gatherArguments(args, positions)
  return () => {
    budgets.checkTimeout(node)
    try {
      return fromResult(handler(...gather()))
    } catch (failure) {
      throw failureAt(failure, node, module)
    }
  }
}

/** Built-ins know no lines. One in a library would mean nothing to the script that imports it. */
function failureAt(failure: unknown, node: FunctionCall, { path }: ScriptModule): unknown {
  const isPlaced = failure instanceof PineRuntimeError && failure.line !== undefined
  if (isPlaced || path !== '') return failure
  return new PineRuntimeError(failure instanceof PineRuntimeError ? failure.message : String(failure), node)
}

/** `f(list, 2)` reaches the method `f` that the module declared for arrays, or else the built-in of that name. */
function compileCallOnFirstArgument(
  { name, module, builtin }: { name: string; module: ScriptModule; builtin?: PineBuiltin },
  args: CallArgument[],
  node: FunctionCall,
  scope: Scope,
): Evaluate {
  const receiverIndex = args.findIndex((arg) => arg.name === undefined)
  return dispatchOnReceiver(args, receiverIndex, (kind, evaluatedArgs) => {
    const hasMethods = typeof kind !== 'string' || COLLECTION_NAMESPACES.has(kind)
    const method = hasMethods ? module.findMethod(kind, name) : undefined
    if (method?.declaration.isMethod) return compileUserCall(method, evaluatedArgs, node, scope)
    if (builtin) return compileBuiltinCall(name, builtin, evaluatedArgs, node, scope)
    return undefinedCall(dottedNameOf(node.callee) ?? name, node, scope)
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
    const { module } = scope
    const kinds = typeof kind === 'string' ? kind.split(' ') : [kind]
    for (const namespace of kinds) {
      const qualifiedName = typeof namespace === 'string' ? `${namespace}.${property}` : ''
      const builtin = scope.script.builtins.get(qualifiedName)
      if (builtin) return compileBuiltinCall(qualifiedName, builtin, withReceiver, node, scope)
    }
    const method = kinds.map((type) => module.findMethod(type, property)).find(Boolean)
    if (!method && typeof kind !== 'string' && property === 'copy') return compileObjectCopy(withReceiver, scope)
    const found = method ?? scope.findFunction(property) ?? module.findImportedMethod(property)
    return found ? compileUserCall(found, withReceiver, node, scope) : undefinedCall(name, node, scope)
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
  // Every object is made from a type that a script declares.
  if (value instanceof PineUdtObject) return value.type as ScriptType
  if (value instanceof PineMap) return 'map'
  if (isPineMatrix(value)) return 'matrix'
  // A plain list serves as an array, so that `str.split(text, ",").size()` works.
  if (Array.isArray(value)) return 'array'
  if (isTagged(value)) return DRAWING_TAG_NAMESPACES.get(value.tag) ?? OTHER_NAMESPACES
  return typeof value === 'number' ? NUMBER_NAMESPACES : OTHER_NAMESPACES
}

/** Gives na, and says so once for each place in the script. */
function undefinedCall(name: string, { line, column, args }: FunctionCall, { run, module }: Scope): Evaluate {
  // `color(na)` and the like only say which kind of na is meant.
  if (args[0]?.value.type === 'NaLiteral' && TYPE_KEYWORDS.has(name)) return () => null
  const message = `${UNDEFINED_FUNCTION}: ${name}`
  return () => {
    run.events.warnAt({ line, column }, message, module.path)
    return null
  }
}
