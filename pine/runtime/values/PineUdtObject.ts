import { PineArray } from './PineArray.ts'
import type { PineValue } from './PineValue.ts'

/** What all objects of a user-defined type share. */
export interface UdtType {
  readonly name: string
  /** The position of each field in `values`, in the order of the declaration. */
  readonly fieldIndexes: ReadonlyMap<string, number>
}

/** Each field costs this many collection cells. */
export const CELLS_PER_FIELD = 2

/** An object of a type that the script declared. */
export class PineUdtObject {
  constructor(
    readonly type: UdtType,
    readonly values: PineValue[],
  ) {}

  /** Returns `undefined` for a field that the type lacks. */
  get(field: string): PineValue | undefined {
    const index = this.type.fieldIndexes.get(field)
    return index === undefined ? undefined : this.values[index]
  }

  /** A write to a field that the type lacks is dropped. */
  set(field: string, value: PineValue): void {
    const index = this.type.fieldIndexes.get(field)
    if (index !== undefined) this.values[index] = value
  }

  /**
   * Arrays and objects in the fields are copied too; maps, matrices and drawings stay shared. Each object is copied
   * once, so a ring of linked objects becomes a ring of copies. `reserveCells` is called before memory is taken.
   */
  copy(reserveCells: (count: number) => void): PineUdtObject {
    const copies = new Map<PineUdtObject, PineUdtObject>()
    const copyOf = (original: PineUdtObject) => {
      if (!copies.has(original)) {
        reserveCells(original.values.length * CELLS_PER_FIELD)
        copies.set(original, new PineUdtObject(original.type, original.values.slice()))
      }
      return copies.get(original)!
    }
    const root = copyOf(this)
    // The loop also visits the copies that are added while it runs.
    for (const { values } of copies.values()) {
      for (const [index, value] of values.entries()) {
        if (value instanceof PineUdtObject) values[index] = copyOf(value)
        else if (value instanceof PineArray) {
          reserveCells(value.items.length)
          values[index] = value.copy()
        }
      }
    }
    return root
  }
}
