import { COLLECTION_ELEMENT_LIMIT } from '#pine/limits.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import type { PineValue } from './PineValue.ts'

/** A script's map. It keeps the order in which its keys were first put. */
export class PineMap {
  constructor(readonly entries = new Map<PineValue, PineValue>()) {}

  put(key: PineValue, value: PineValue): void {
    if (this.entries.size >= COLLECTION_ELEMENT_LIMIT && !this.entries.has(key))
      throw new PineRuntimeError(`Map 元素超过上限 ${COLLECTION_ELEMENT_LIMIT}`)
    this.entries.set(key, value)
  }
}
