// Each operator has a function of its own. One shared function that was handed the operation would cost a second
// call for every evaluation.
import { computed, literal, read, toNumber, type Evaluate, type Operand } from '#pine/interpreter/Operand.ts'
import type { RunBudgets } from '#pine/interpreter/run/RunBudgets.ts'
import type { Scope } from '#pine/interpreter/Scope.ts'
import { fromNumber, type PineValue } from '#pine/runtime/values/PineValue.ts'
import type {
  BinaryExpression,
  ComparisonExpression,
  ConditionalExpression,
  LogicalExpression,
  UnaryExpression,
} from '#pine/syntax/PineAst.ts'

type Combine = (left: Operand, right: Operand, budgets: RunBudgets) => Evaluate

const ARITHMETIC: Record<BinaryExpression['operator'], Combine> = {
  '+': (left, right, budgets) => () => add(read(left), read(right), budgets),
  '-': (left, right) => () => fromNumber(toNumber(read(left)) - toNumber(read(right))),
  '*': (left, right) => () => fromNumber(toNumber(read(left)) * toNumber(read(right))),
  '/': (left, right) => () => divide(toNumber(read(left)), toNumber(read(right))),
  '%': (left, right) => () => fromNumber(toNumber(read(left)) % toNumber(read(right))),
}

/** Anything compared with na is false, `!=` included. Two texts know only `==` and `!=`. */
const COMPARISONS: Record<ComparisonExpression['operator'], Combine> = {
  '==': (left, right) => () => equals(read(left), read(right)),
  '!=': (left, right) => () => differs(read(left), read(right)),
  '>': (left, right) => () => toNumber(read(left)) > toNumber(read(right)),
  '<': (left, right) => () => toNumber(read(left)) < toNumber(read(right)),
  '>=': (left, right) => () => toNumber(read(left)) >= toNumber(read(right)),
  '<=': (left, right) => () => toNumber(read(left)) <= toNumber(read(right)),
}

export function compileBinary(node: BinaryExpression, scope: Scope): Operand {
  return computed(ARITHMETIC[node.operator](scope.compile(node.left), scope.compile(node.right), scope.run.budgets))
}

export function compileComparison(node: ComparisonExpression, scope: Scope): Operand {
  return computed(COMPARISONS[node.operator](scope.compile(node.left), scope.compile(node.right), scope.run.budgets))
}

export function compileUnary(node: UnaryExpression, scope: Scope): Operand {
  const { script } = scope
  const operand = scope.compile(node.operand)
  if (node.operator === 'not') return computed(() => !script.isTruthy(read(operand)))
  const sign = node.operator === '-' ? -1 : 1
  const evaluate = () => fromNumber(sign * toNumber(read(operand)))
  return operand.isConstant ? literal(evaluate()) : computed(evaluate)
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

/** Adds numbers and joins two texts. */
export function add(left: PineValue, right: PineValue, budgets: RunBudgets): PineValue {
  if (typeof left !== 'string' || typeof right !== 'string') return fromNumber(toNumber(left) + toNumber(right))
  budgets.reserveRuntimeString(left.length + right.length, '字符串拼接')
  return left + right
}

export function divide(dividend: number, divisor: number): number | null {
  return divisor === 0 ? null : fromNumber(dividend / divisor)
}

export function equals(left: PineValue, right: PineValue): boolean {
  return typeof left === 'string' ? left === right : toNumber(left) === toNumber(right)
}

function differs(left: PineValue, right: PineValue): boolean {
  if (typeof left === 'string' && typeof right === 'string') return left !== right
  return toNumber(left) < toNumber(right) || toNumber(left) > toNumber(right)
}
