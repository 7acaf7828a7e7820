// Each operator has a function of its own. One shared function that was handed the operation would cost a second
// call for every evaluation.
import {
  calculated,
  computed,
  literal,
  read,
  readNumber,
  toNumber,
  withCell,
  type CellOperand,
  type Evaluate,
  type Operand,
  type Variable,
} from '#pine/interpreter/Operand.ts'
import type { RunBudgets } from '#pine/interpreter/run/RunBudgets.ts'
import type { Scope } from '#pine/interpreter/Scope.ts'
import type { PineValue } from '#pine/runtime/values/PineValue.ts'
import { sayInChinese } from '#pine/reading/findings.ts'
import type {
  BinaryExpression,
  ComparisonExpression,
  ConditionalExpression,
  Expression,
  LogicalExpression,
  SourcePosition,
  UnaryExpression,
} from '#pine/syntax/PineAst.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'

interface Sums {
  budgets: RunBudgets
  /** Told of a text and a number, which have no sum. */
  onMixed: (isNumberFirst: boolean) => void
}

type Calculate = (left: CellOperand, right: CellOperand, result: Variable, sums: Sums) => () => void

/** The left side is read before the right one is brought up to date, since a call there may change a variable. */
const ARITHMETIC: Record<BinaryExpression['operator'], Calculate> = {
  '+':
    ({ cell: a, refresh: refreshA }, { cell: b, refresh: refreshB }, result, { budgets, onMixed }) =>
    () => {
      refreshA?.()
      const { number, other } = a
      refreshB?.()
      const sum = number + b.number
      if (!Number.isNaN(sum)) return result.setKnownNumber(sum)
      result.number = number
      result.other = other
      if (isTextWithNumber(result, b)) onMixed(result.other === undefined)
      addInto(result, b, budgets)
    },
  '-':
    ({ cell: a, refresh: refreshA }, { cell: b, refresh: refreshB }, result) =>
    () => {
      refreshA?.()
      const left = a.number
      refreshB?.()
      result.setNumber(left - b.number)
    },
  '*':
    ({ cell: a, refresh: refreshA }, { cell: b, refresh: refreshB }, result) =>
    () => {
      refreshA?.()
      const left = a.number
      refreshB?.()
      result.setNumber(left * b.number)
    },
  '/':
    ({ cell: a, refresh: refreshA }, { cell: b, refresh: refreshB }, result) =>
    () => {
      refreshA?.()
      const left = a.number
      refreshB?.()
      result.setNumber(divide(left, b.number))
    },
  '%':
    ({ cell: a, refresh: refreshA }, { cell: b, refresh: refreshB }, result) =>
    () => {
      refreshA?.()
      const left = a.number
      refreshB?.()
      result.setNumber(left % b.number)
    },
}

/** Anything compared with na is false, `!=` included. Two texts know only `==` and `!=`. */
const COMPARISONS: Record<ComparisonExpression['operator'], (left: Operand, right: Operand) => Evaluate> = {
  '==': (left, right) => () => equals(read(left), read(right)),
  '!=': (left, right) => () => differs(read(left), read(right)),
  '>': (left, right) => () => readNumber(left) > readNumber(right),
  '<': (left, right) => () => readNumber(left) < readNumber(right),
  '>=': (left, right) => () => readNumber(left) >= readNumber(right),
  '<=': (left, right) => () => readNumber(left) <= readNumber(right),
}

export function compileBinary(node: BinaryExpression, scope: Scope): Operand {
  const [left, right] = [scope.compile(node.left), scope.compile(node.right)]
  const onMixed = (isNumberFirst: boolean) => warnOfMixedSum(node, isNumberFirst ? node.left : node.right, scope)
  const sums = { budgets: scope.run.budgets, onMixed }
  return calculated((result) => ARITHMETIC[node.operator](withCell(left), withCell(right), result, sums))
}

export function compileComparison(node: ComparisonExpression, scope: Scope): Operand {
  return computed(COMPARISONS[node.operator](scope.compile(node.left), scope.compile(node.right)))
}

export function compileUnary(node: UnaryExpression, scope: Scope): Operand {
  const { script } = scope
  const operand = scope.compile(node.operand)
  if (node.operator === 'not') return computed(() => !script.isTruthy(read(operand)))
  const sign = node.operator === '-' ? -1 : 1
  const signed = calculated((result) => () => result.setNumber(sign * readNumber(operand)))
  return operand.isConstant ? literal(read(signed)) : signed
}

/** The result is one of the operands, and the right one is skipped when the left one decides. */
export function compileLogical(node: LogicalExpression, scope: Scope): Operand {
  const { script } = scope
  const left = scope.compile(node.left)
  const right = scope.compile(node.right)
  const decidingTruth = node.operator === 'or'
  return computed(() => {
    const value = read(left)
    return script.isTruthy(value) === decidingTruth ? value : read(right)
  })
}

export function compileConditional(node: ConditionalExpression, scope: Scope): Operand {
  const { script } = scope
  const condition = scope.compile(node.condition)
  const consequent = scope.compile(node.consequent)
  const alternate = scope.compile(node.alternate)
  return computed(() => read(script.isTruthy(read(condition)) ? consequent : alternate))
}

/** Whether a text and a number are to be added, which gives na. */
export function isTextWithNumber(a: Variable, b: Variable): boolean {
  const [text, number] = typeof a.other === 'string' ? [a, b] : [b, a]
  return typeof text.other === 'string' && !Number.isNaN(number.number)
}

/** Logs it once for each place, with the number as it should be written. */
export function warnOfMixedSum(position: SourcePosition, number: Expression, { run, module }: Scope): void {
  const code = `str.tostring(${dottedNameOf(number) ?? '…'})`
  run.events.warnAt(position, sayInChinese('textPlusNumber', { code }), module.path)
}

/** Adds numbers and joins two texts. */
export function addInto(target: Variable, added: Variable, budgets: RunBudgets): void {
  if (typeof target.other !== 'string' || typeof added.other !== 'string')
    return target.setNumber(target.number + added.number)
  budgets.reserveRuntimeString(target.other.length + added.other.length, '字符串拼接')
  target.value = target.other + added.other
}

export function divide(dividend: number, divisor: number): number {
  return divisor === 0 ? NaN : dividend / divisor
}

export function equals(left: PineValue, right: PineValue): boolean {
  return typeof left === 'string' ? left === right : toNumber(left) === toNumber(right)
}

export function differs(left: PineValue, right: PineValue): boolean {
  if (typeof left === 'string' && typeof right === 'string') return left !== right
  return toNumber(left) < toNumber(right) || toNumber(left) > toNumber(right)
}
