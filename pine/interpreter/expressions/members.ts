// `a.b` and `a[b]`: fields, namespaces, elements and history.
import { BUILTIN_VARIABLES } from '#pine/interpreter/builtinVariables.ts'
import {
  calculated,
  computed,
  literal,
  read,
  readNumber,
  stored,
  type Operand,
  type Variable,
} from '#pine/interpreter/Operand.ts'
import type { Scope } from '#pine/interpreter/Scope.ts'
import type { ScriptModule } from '#pine/interpreter/ScriptModule.ts'
import { readNamespaceConstant } from '#pine/runtime/constants.ts'
import { PineArray } from '#pine/runtime/values/PineArray.ts'
import { PineUdtObject } from '#pine/runtime/values/PineUdtObject.ts'
import { fromNumber, isChartPoint, isPineEnum, type PineValue } from '#pine/runtime/values/PineValue.ts'
import type { Expression, IndexExpression, MemberExpression } from '#pine/syntax/PineAst.ts'
import { dottedNameOf, walk } from '#pine/syntax/walk.ts'

const LITERAL_TYPES: ReadonlySet<Expression['type']> = new Set([
  'NumberLiteral',
  'StringLiteral',
  'BooleanLiteral',
  'ColorLiteral',
])

/**
 * A field of the script's own object comes first, so that a variable may be called `size`. Where it has no such
 * field the namespace answers, so that `color = color.red` works on every bar.
 */
export function compileMember(node: MemberExpression, scope: Scope): Operand {
  const { property } = node
  const objectName = dottedNameOf(node.object)
  const imported = scope.module.findImportedVariable(`${objectName}.${property}`)
  if (imported && !scope.isScriptVariable(objectName!)) return stored(scope.global(imported.name, imported.module))
  const fallback = objectName === undefined ? literal(null) : compileDottedName(objectName, property, scope)
  if (objectName !== undefined && !scope.isWithinVariable(objectName)) return fallback
  const object = scope.compile(node.object)
  return computed(() => {
    const field = readObjectField(read(object), property)
    return field === undefined ? read(fallback) : field
  })
}

/** An offset below 0 gives na: a script never sees a later bar. */
export function compileIndex(node: IndexExpression, scope: Scope): Operand {
  if (scope.run.scriptVersion >= 6 && LITERAL_TYPES.has(node.object.type)) return literal(null)
  const object = scope.compile(node.object)
  const index = scope.compile(node.index)
  const isVariable = node.object.type === 'Identifier' || object.cell?.history !== undefined
  if (isVariable && object.cell) return indexVariable(object.cell, index, scope)
  return indexExpression(object, index, scope, !scope.owner && isPlainSeries(node.object, scope.module))
}

/**
 * Whether an expression outside the functions has only constants, operators and variables that are up to date at the end
 * of each bar. It can then be read there, too.
 */
export function isPlainSeries(node: Expression, { survey }: ScriptModule): boolean {
  let isPlain = true
  walk(node, (part) => {
    if (part.type === 'FunctionCall' || part.type === 'ArrayExpression') isPlain = false
    else if (part.type === 'Identifier' && survey.blockNames.has(part.name)) isPlain = false
    return isPlain
  })
  return isPlain
}

/** Returns `undefined` when the value has no such field. */
function readObjectField(value: PineValue, field: string): PineValue | undefined {
  if (value instanceof PineUdtObject) return value.get(field)
  if (isChartPoint(value)) {
    return field === 'index' || field === 'time' || field === 'price' ? fromNumber(value[field]) : undefined
  }
  return isPineEnum(value) ? value.members.get(field)?.value : undefined
}

function compileDottedName(namespace: string, member: string, scope: Scope): Operand {
  const { script } = scope
  const name = `${namespace}.${member}`
  if (BUILTIN_VARIABLES.has(name) || scope.module.survey.indicatorNames.has(name))
    return stored(script.variables.global(name))
  const builtin = compileNamespaceMember(namespace, member, scope)
  if (!scope.module.survey.writtenNames.has(name)) return builtin
  // `a.b := 5` writes a variable of that dotted name when `a` holds no object.
  const variable = scope.global(name)
  return computed(() => variable.value ?? read(builtin))
}

function compileNamespaceMember(namespace: string, member: string, { script, module }: Scope): Operand {
  // `type = input.source` of older scripts names a type. Read like `ta.obv`, it would declare one more setting.
  if (namespace === 'input') return literal(null)
  const name = `${namespace}.${member}`
  const constant =
    module.enums.get(namespace)?.members.get(member)?.value ??
    readNamespaceConstant(namespace, member) ??
    script.builtins.get(name)?.value
  const property = constant === undefined ? script.builtinProperty(name) : undefined
  return property ? computed(property) : literal(constant ?? null)
}

function indexVariable(variable: Variable, index: Operand, { run }: Scope): Operand {
  const { history } = variable
  const lookUp = (offset: number) => {
    const { value } = variable
    if (value instanceof PineArray) return elementAt(value, offset)
    return offset === 0 ? value : (history?.valueAt(offset) ?? null)
  }
  const { cell, refresh } = index
  if (!history || !cell) return computed(() => lookUp(Math.floor(readNumber(index))))
  // The usual case, an earlier number of a numeric variable, is read without making an object of the number.
  return calculated((result) => () => {
    refresh?.()
    const offset = cell.number
    const { barIndex } = run
    const { numbers } = history
    if (variable.other === undefined && offset >= 1 && offset <= barIndex && numbers.length > 0) {
      const number = numbers[barIndex - (offset | 0)]!
      if (!Number.isNaN(number)) return result.setKnownNumber(number)
    }
    result.value = lookUp(Math.floor(offset))
  })
}

/**
 * The history of an expression. In a branch, or to the right of `and`, its place doesn't run on every bar. A plain series
 * is then recorded at the end of the bar; any other expression has values only for the bars on which its place ran.
 */
function indexExpression(object: Operand, index: Operand, { run, script }: Scope, isPlain: boolean): Operand {
  const history = run.series.createSeries()
  let lastExecution = 0
  const isCollection = (value: PineValue) => value instanceof PineArray || Array.isArray(value)
  if (isPlain) {
    script.barEndTasks.push(() => {
      if (lastExecution === run.executionCount) return
      const value = read(object)
      if (!isCollection(value)) history.recordValue(value)
    })
  }
  return computed(() => {
    const value = read(object)
    const offset = Math.floor(readNumber(index))
    if (value instanceof PineArray) return elementAt(value, offset)
    if (Array.isArray(value)) return value[offset] ?? null
    lastExecution = run.executionCount
    history.recordValue(value)
    return offset === 0 ? value : history.valueAt(offset)
  })
}

/** A position below 0 counts from the end. */
function elementAt({ items }: PineArray, position: number): PineValue {
  return Number.isNaN(position) ? null : (items.at(position) ?? null)
}
