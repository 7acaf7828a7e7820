// Statements that write a name or a field. The value of each is the value written.
import { UNDEFINED_NAME } from '#packages/core/scripts/PineScriptResult.ts'
import { bindExpression } from '#pine/interpreter/expressions/deferredExpression.ts'
import { addInto, divide, isTextWithNumber, warnOfMixedSum } from '#pine/interpreter/expressions/operators.ts'
import { read, readInto, valueOfStatement, Variable, type Execute } from '#pine/interpreter/Operand.ts'
import type { RunBudgets } from '#pine/interpreter/run/RunBudgets.ts'
import type { Scope } from '#pine/interpreter/Scope.ts'
import { elementsOf } from '#pine/runtime/values/PineArray.ts'
import { PineUdtObject } from '#pine/runtime/values/PineUdtObject.ts'
import type { PineValue } from '#pine/runtime/values/PineValue.ts'
import type {
  Assignment,
  AssignmentOperator,
  MemberAssignment,
  SwitchStatement,
  VariableDeclaration,
} from '#pine/syntax/PineAst.ts'
import { compileCases } from './blocks.ts'

const VARIP_NOTICE =
  'varip 变量在纯历史回放模式下与 var 行为一致（仅初始化一次）。varip 的 intrabar persist 差异仅在实时 tick 级多次执行时才会体现。'

type Update = (target: Variable, given: Variable, budgets: RunBudgets) => void

const UPDATES: Record<AssignmentOperator, Update> = {
  ':=': (target, given) => target.copy(given),
  '+=': addInto,
  '-=': (target, given) => target.setNumber(target.number - given.number),
  '*=': (target, given) => target.setNumber(target.number * given.number),
  '/=': (target, given) => target.setNumber(divide(target.number, given.number)),
  '%=': (target, given) => target.setNumber(target.number % given.number),
}

export function compileDeclaration(node: VariableDeclaration, scope: Scope): Execute {
  const { script, run } = scope
  const initializer = scope.compile(node.initializer)
  if (node.destructuredNames) {
    const variables = declareAll(node.destructuredNames, scope)
    return () => spread(read(initializer), variables)
  }
  // In `x = x + 1` a function may read the script's `x`, so the new `x` is declared only after its definition is noted.
  const binding = bindExpression(
    node.initializer,
    scope,
    scope.owner ? scope.findLocal(node.name) : scope.lookup(node.name),
  )
  const variable = scope.declare(node.name)
  const isPersistent = node.varType !== 'none'
  // What a `var` holds that is assigned further down comes from the bar before.
  const isReplaced = isPersistent && scope.module.survey.assignedNames.has(node.name)
  scope.define(variable, isReplaced || binding?.kind !== 'expression' ? undefined : { ...binding, isPersistent })
  const isBool = node.typeAnnotation === 'bool'
  const initialize = () => {
    readInto(variable, initializer)
    if (isBool) variable.value = script.v6CoerceBoolNa(variable.value, 'bool')
    return variable
  }
  if (node.varType === 'none') return initialize
  return () => {
    if (variable.isPersistent) return variable
    initialize().isPersistent = true
    if (node.varType === 'varip') run.events.logOnce('info', VARIP_NOTICE)
    return variable
  }
}

/** `x = switch …` and `x = if …`. With `var`, the branch runs on every execution of the first bar. */
export function compileSwitchDeclaration(node: SwitchStatement, name: string, scope: Scope): Execute {
  const { run } = scope
  const { subject, choose } = compileCases(node, scope)
  const variables = declareAll(node.destructuredNames ?? [name], scope)
  const first = variables[0]!
  const varType = node.assignVarType ?? 'none'
  return () => {
    const subjectValue = subject ? read(subject) : null
    if (first.isPersistent && (varType === 'varip' || (varType === 'var' && run.barIndex > 0))) return first
    const result = choose(subjectValue)
    if (typeof result === 'symbol') return result
    const value = valueOfStatement(result)
    if (varType !== 'none') first.isPersistent = true
    return variables.length > 1 ? spread(value, variables) : (first.value = value)
  }
}

export function compileAssignment(node: Assignment, scope: Scope): Execute {
  const { budgets } = scope.run
  const operand = scope.compile(node.value)
  const variable = scope.lookup(node.name)
  scope.define(variable, node.operator === ':=' ? bindExpression(node.value, scope, variable) : undefined)
  const update = UPDATES[node.operator]
  const given = new Variable()
  const { cell, refresh } = operand
  if (node.operator === '+=' && cell) {
    // Summing up is what loops mostly do. Two plain numbers need no copy.
    return () => {
      refresh?.()
      const sum = variable.number + cell.number
      if (!Number.isNaN(sum)) variable.setKnownNumber(sum)
      else {
        if (isTextWithNumber(variable, cell)) warnOfMixedSum(node, node.value, scope)
        applyUpdate(update, variable, given.copy(cell), budgets)
      }
      return variable
    }
  }
  return () => {
    readInto(given, operand)
    return applyUpdate(update, variable, given, budgets)
  }
}

/** Where the names before the last lead to no object, the whole dotted name is a variable of the script. */
export function compileMemberAssignment(node: MemberAssignment, scope: Scope): Execute {
  const { object, chain = [], property } = node
  const { budgets, events } = scope.run
  const operand = scope.compile(node.value)
  const root = scope.lookup(object)
  const name = [object, ...chain, property].join('.')
  const flat = scope.global(name)
  const update = UPDATES[node.operator]
  const [given, field] = [new Variable(), new Variable()]
  return () => {
    readInto(given, operand)
    let target = root.value
    for (const link of chain) target = fieldOnPath(target, link)
    if (!(target instanceof PineUdtObject)) return applyUpdate(update, flat, given, budgets)
    const before = target.get(property)
    if (before === undefined) events.warnAt(node, `${UNDEFINED_NAME}: ${name}`, scope.module.path)
    field.value = before ?? null
    target.set(property, applyUpdate(update, field, given, budgets).value)
    return field
  }
}

/** Where an operation has no result, the right side is assigned as it is: `x += 1` on na gives 1, `x /= 0` gives 0. */
function applyUpdate(update: Update, target: Variable, given: Variable, budgets: RunBudgets): Variable {
  update(target, given, budgets)
  if (target.other === null) target.copy(given)
  return target
}

function fieldOnPath(target: PineValue, field: string): PineValue {
  if (!(target instanceof PineUdtObject)) return null
  const value = target.get(field)
  if (value === undefined) throw new Error(`UDT 字段不存在: ${target.type.name}.${field}`)
  return value
}

function declareAll(names: readonly string[], scope: Scope): Variable[] {
  const variables = names.map((name) => scope.declare(name))
  for (const variable of variables) scope.define(variable)
  return variables
}

/** A value that is neither a tuple nor an array goes to the first name. Names without an element get na. */
function spread(value: PineValue, variables: readonly Variable[]): PineValue {
  const elements = elementsOf(value) ?? [value]
  for (let i = 0; i < variables.length; i++) variables[i]!.value = elements[i] ?? null
  return value
}
