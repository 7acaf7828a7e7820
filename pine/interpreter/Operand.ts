// What the tree is turned into. An expression becomes an `Operand`, and a statement an `Execute` function.
import type { PineValue } from '#pine/runtime/values/PineValue.ts'
import type { BarSeries } from './run/SeriesStore.ts'

export type Evaluate = () => PineValue

/** `break` and `continue` travel up to their loop as the value of the statements that they leave. */
export const BREAK = Symbol('break')
export const CONTINUE = Symbol('continue')
export type LoopSignal = typeof BREAK | typeof CONTINUE

/** An assignment returns its variable in place of the value, which is seldom wanted. */
export type Execute = () => PineValue | Variable | LoopSignal

/**
 * The place of one name. Names are looked up once, while the tree is turned into functions.
 *
 * A number is kept in a field of its own, which the platform overwrites in place. In a field of mixed type every
 * fraction is a new object. With this and the cells of operands, a loop that sums earlier bars takes half the time.
 */
export class Variable {
  /** The value as `toNumber` reads it. */
  number = NaN
  /** Set once a `var` or `varip` declaration has run. Such a variable is never set back. */
  isPersistent = false
  /** Only for names that are read with an offset. A parameter may share the history of its argument. */
  history: BarSeries | undefined = undefined
  /** The value, unless it is a number. */
  other: PineValue | undefined = null

  private markedNumber = NaN
  private markedOther: PineValue | undefined = null

  constructor(value: PineValue = null) {
    this.value = value
  }

  get value(): PineValue {
    return this.other === undefined ? this.number : this.other
  }

  set value(value: PineValue) {
    this.number = toNumber(value)
    this.other = typeof value === 'number' ? undefined : value
  }

  copy({ number, other }: Variable): this {
    this.number = number
    this.other = other
    return this
  }

  /** Sets a number. NaN stands for na. */
  setNumber(number: number): void {
    this.number = number
    this.other = Number.isNaN(number) ? null : undefined
  }

  /** Sets a number that is known not to be NaN. */
  setKnownNumber(number: number): void {
    this.number = number
    this.other = undefined
  }

  /** Notes the value at the end of a bar. When the next bar is executed again, it starts from there. */
  mark(): void {
    this.markedNumber = this.number
    this.markedOther = this.other
  }

  rollBack(): void {
    if (this.isPersistent) return
    this.number = this.markedNumber
    this.other = this.markedOther
  }
}

/**
 * A compiled expression. `evaluate` always works. Variables, constants and arithmetic also have a `cell` that holds
 * their value, because a function that returns a fraction must first make an object of it.
 */
export interface Operand {
  readonly evaluate: Evaluate
  readonly cell: Variable | undefined
  /** Brings the cell up to date. A variable or a constant needs none. */
  readonly refresh: (() => void) | undefined
  readonly isConstant: boolean
}

/** An operand whose value can always be found in its cell, once that is up to date. */
export interface CellOperand {
  readonly cell: Variable
  readonly refresh: (() => void) | undefined
}

export function withCell({ cell, refresh, evaluate }: Operand): CellOperand {
  if (cell) return { cell, refresh }
  const spare = new Variable()
  return {
    cell: spare,
    refresh() {
      spare.value = evaluate()
    },
  }
}

export function computed(evaluate: Evaluate): Operand {
  return { evaluate, cell: undefined, refresh: undefined, isConstant: false }
}

/** An expression that writes its value into the cell that `bindRefresh` is given. */
export function calculated(bindRefresh: (result: Variable) => () => void): Operand {
  const cell = new Variable()
  const refresh = bindRefresh(cell)
  const evaluate = () => {
    refresh()
    return cell.value
  }
  return { evaluate, cell, refresh, isConstant: false }
}

export function stored(cell: Variable): Operand {
  return { evaluate: () => cell.value, cell, refresh: undefined, isConstant: false }
}

export function literal(value: PineValue): Operand {
  return { evaluate: () => value, cell: new Variable(value), refresh: undefined, isConstant: true }
}

export function read({ cell, refresh, evaluate }: Operand): PineValue {
  if (cell === undefined) return evaluate()
  refresh?.()
  return cell.value
}

export function readNumber({ cell, refresh, evaluate }: Operand): number {
  if (cell === undefined) return toNumber(evaluate())
  refresh?.()
  return cell.number
}

export function readInto(target: Variable, { cell, refresh, evaluate }: Operand): void {
  refresh?.()
  if (cell === undefined) target.value = evaluate()
  else target.copy(cell)
}

/** Returns a cell with the operand's value: its own, or else `spare`. A variable's cell changes with the variable. */
export function readCell({ cell, refresh, evaluate }: Operand, spare: Variable): Variable {
  refresh?.()
  if (cell === undefined) spare.value = evaluate()
  return cell ?? spare
}

export function valueOfStatement(result: PineValue | Variable): PineValue {
  return result instanceof Variable ? result.value : result
}

/** A boolean counts as 1 or 0. Anything else that is no number gives NaN: a text is never a number. */
export function toNumber(value: PineValue): number {
  return typeof value === 'number' ? value : value === true ? 1 : value === false ? 0 : NaN
}
