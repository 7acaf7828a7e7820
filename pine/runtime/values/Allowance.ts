import type { RunBudgets } from '#pine/interpreter/run/RunBudgets.ts'
import { MAX_STRING_CHARS } from '#pine/limits.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { formatPineText } from './conversions.ts'
import { PineArray } from './PineArray.ts'
import type { PineArgument, PineValue } from './PineValue.ts'

/** Charges the cells and texts that one built-in function makes to the run's budgets. A refusal names that function. */
export class Allowance {
  constructor(
    readonly budgets: RunBudgets,
    private readonly functionName: string,
  ) {}

  reserveCells(count: number): void {
    this.budgets.reserveCollectionCells(Math.min(count, Number.MAX_SAFE_INTEGER), this.functionName)
    this.budgets.noteWork(count)
  }

  /** For a list that is no longer than the collections it was made from. Reserve before making any other. */
  array(items: PineValue[]): PineArray {
    this.reserveCells(items.length)
    return new PineArray(items)
  }

  list(length: number, valueAt: (index: number) => PineValue): PineValue[] {
    this.reserveCells(length)
    return Array.from({ length }, (_, index) => valueAt(index))
  }

  reserveText(length: number): void {
    this.budgets.reserveRuntimeString(Math.min(length, Number.MAX_SAFE_INTEGER), this.functionName)
  }

  /** For a text that is little longer than those it was made from. Reserve before making any other. */
  text(text: string): string {
    this.reserveText(text.length)
    return text
  }

  /** Checks the length of a text that grows piece by piece. */
  checkTextLength(length: number): void {
    if (length <= MAX_STRING_CHARS) return
    throw new PineRuntimeError(`${this.functionName} 字符串结果超过单值上限 ${MAX_STRING_CHARS}（请求 ${length}）`)
  }

  /** An argument as text. A text costs nothing, and an argument that was not given is the empty text. */
  textOf(value: PineArgument = '', role: string): string {
    if (typeof value === 'string') return value
    const text = formatPineText(value, 'string-coercion')
    this.budgets.reserveRuntimeString(text.length, `${this.functionName} ${role}`)
    return text
  }
}
