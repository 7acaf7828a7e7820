import type { DrawingObject } from '#pine/runtime/outputs/drawingObjects.ts'
import type { DeferredExpression } from '#pine/runtime/requests/DeferredExpression.ts'
import type { PineArray } from './PineArray.ts'
import type { PineMap } from './PineMap.ts'
import type { PineUdtObject } from './PineUdtObject.ts'

/**
 * Anything that a script can hold. `null` is na, and it is the only na: NaN never reaches a variable or a function.
 * Colours and enum members are texts, and a plain list is a tuple. Records are shared by reference, and a script
 * cannot forge one: a list that it begins with "__line__" is still just a list.
 */
export type PineValue =
  | null
  | number
  | boolean
  | string
  | PineValue[]
  | PineArray
  | PineMap
  | PineUdtObject
  | TaggedValue
  | ChartPoint
  | DeferredExpression

/** `undefined` is an argument that the call did not give. */
export type PineArgument = PineValue | undefined

type TaggedValue = DrawingObject | PineMatrix | PineEnum

export interface PineMatrix {
  readonly tag: '__matrix__'
  rows: number
  columns: number
  /** The cells, stored row after row. */
  cells: PineValue[]
}

export interface PineEnumMember {
  /** The value is written "<Enum>.<member>". */
  readonly value: string
  readonly title: string
}

/** What the bare name of an enum stands for. */
export interface PineEnum {
  readonly tag: '__enum__'
  readonly members: ReadonlyMap<string, PineEnumMember>
}

export interface ChartPoint {
  readonly __type: 'chart.point'
  index: number
  time: number
  price: number
}

export function isTagged(value: PineArgument): value is TaggedValue {
  return typeof value === 'object' && value !== null && 'tag' in value
}

export function isPineMatrix(value: PineArgument): value is PineMatrix {
  return isTagged(value) && value.tag === '__matrix__'
}

export function isPineEnum(value: PineArgument): value is PineEnum {
  return isTagged(value) && value.tag === '__enum__'
}

export function isChartPoint(value: PineArgument): value is ChartPoint {
  return typeof value === 'object' && value !== null && '__type' in value
}

/** A number as a script sees it. */
export function fromNumber(value: number): number | null {
  return Number.isNaN(value) ? null : value
}

/** A function's result as a script sees it. */
export function fromResult(value: PineValue | void): PineValue {
  return value === undefined || Number.isNaN(value) ? null : value
}
