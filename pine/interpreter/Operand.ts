// What the tree is turned into. An expression becomes an `Operand`, and a statement an `Execute` function.
import type { PineValue } from '#pine/runtime/values/PineValue.ts'
import type { BarSeries } from './run/SeriesStore.ts'

export type Evaluate = () => PineValue

/** `break` and `continue` travel up to their loop as the value of the statements that they leave. */
export const BREAK = Symbol('break')
export const CONTINUE = Symbol('continue')
export type LoopSignal = typeof BREAK | typeof CONTINUE

export type Execute = () => PineValue | LoopSignal

/** The place of one name. Names are looked up once, while the tree is turned into functions. */
export class Variable {
  /** The value at the end of the previous bar. A bar that is executed again starts from it. */
  previousBarValue: PineValue = null
  /** Set once a `var` or `varip` declaration has run. Such a variable is never set back. */
  isPersistent = false
  /** Only for names that are read with an offset. A parameter may share the history of its argument. */
  history: BarSeries | undefined = undefined

  constructor(public value: PineValue = null) {}
}

export interface Operand {
  readonly evaluate: Evaluate
  /** Set for a variable or a constant, whose value can be had without a call. */
  readonly cell: Variable | undefined
  readonly isConstant: boolean
}

export function computed(evaluate: Evaluate): Operand {
  return { evaluate, cell: undefined, isConstant: false }
}

export function stored(cell: Variable): Operand {
  return { evaluate: () => cell.value, cell, isConstant: false }
}

export function literal(value: PineValue): Operand {
  return { evaluate: () => value, cell: new Variable(value), isConstant: true }
}

/** Most operands are names or literals, and a call through a closure costs several times the test. */
export function read({ cell, evaluate }: Operand): PineValue {
  return cell === undefined ? evaluate() : cell.value
}

/** A boolean counts as 1 or 0. Anything else that is no number gives NaN: a text is never a number. */
export function toNumber(value: PineValue): number {
  return typeof value === 'number' ? value : value === true ? 1 : value === false ? 0 : NaN
}
