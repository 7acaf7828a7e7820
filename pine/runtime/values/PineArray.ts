import { COLLECTION_ELEMENT_LIMIT } from '#pine/limits.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import type { PineArgument, PineValue } from './PineValue.ts'

/** A script's array. Whoever lets it grow calls `checkArraySize` first. */
export class PineArray {
  /** The array takes the list over; it makes no copy. */
  constructor(readonly items: PineValue[] = []) {
    checkArraySize(items.length)
  }

  static filled(size: number, value: PineValue): PineArray {
    checkArraySize(size)
    return new PineArray(Array<PineValue>(size).fill(value))
  }

  copy(): PineArray {
    return new PineArray(this.items.slice())
  }
}

export function checkArraySize(size: number): void {
  if (size > COLLECTION_ELEMENT_LIMIT)
    throw new PineRuntimeError(`集合元素超过上限 ${COLLECTION_ELEMENT_LIMIT}（请求 ${size}）`)
}

/** The elements of an array or a tuple, not a copy of them. */
export function elementsOf(value: PineArgument): PineValue[] | undefined {
  return value instanceof PineArray ? value.items : Array.isArray(value) ? value : undefined
}
