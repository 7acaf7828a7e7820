// How built-in functions read their arguments, and the text form of values. A text is never read as a number.
import { decimalProduct } from '#packages/core/math/Decimal.ts'
import { MAX_STRING_CHARS, TEXT_NESTING_LIMIT } from '#pine/limits.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { elementsOf } from './PineArray.ts'
import { PineMap } from './PineMap.ts'
import { PineUdtObject } from './PineUdtObject.ts'
import { isPineMatrix, type PineArgument, type PineMatrix, type PineValue } from './PineValue.ts'

/** The modes differ only in how a map is written. */
type TextConversionMode = 'collection' | 'string-coercion'

const RECORD_TEXT = '[object Object]'

/** True for na, for an argument that was not given, and for the infinities. */
export function isPineNa(value: PineArgument): boolean {
  return typeof value === 'number' ? !Number.isFinite(value) : value === null || value === undefined
}

/** A finite number as it is, true as 1, and anything else as 0. */
export function pineNum(value: PineArgument): number {
  return pineOptNum(value) ?? 0
}

/** Converts like `pineNum`, and rounds down. */
export function pineWhole(value: PineArgument): number {
  return Math.floor(pineNum(value))
}

/** A finite number as it is, a boolean as 1 or 0, and nothing for anything else. */
export function pineOptNum(value: PineArgument): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined
  return typeof value === 'boolean' ? Number(value) : undefined
}

/** False for false, 0, na and an argument that was not given. The empty text is true. */
export function pineBool(value: PineArgument): boolean {
  return value !== false && value !== 0 && value !== null && value !== undefined
}

/** Fails for a collection that contains itself, is nested too deeply or would make too long a text. */
export function pineStr(value: PineArgument): string {
  if (typeof value === 'string') return value
  if (value === null) return 'NaN'
  if (typeof value !== 'object') return String(value)
  if (value instanceof PineMap) return RECORD_TEXT
  return buildText((emit) => {
    if (Array.isArray(value)) writeTuple(value, emit, new Set())
    else writeText(value, 'collection', emit, new Set())
  })
}

/** Writes lists as "[1, 2]" and objects as "Point{x: 1, y: 2}". It fails where `pineStr` does. */
export function formatPineText(value: PineValue, mode: TextConversionMode): string {
  return buildText((emit) => writeText(value, mode, emit, new Set()))
}

type Emit = (piece: string) => void

/**
 * The length is tested piece by piece. Thirty arrays that each hold the next one twice are tiny in memory, but their
 * text has a billion pieces.
 */
function buildText(write: (emit: Emit) => void): string {
  let text = ''
  write((piece) => {
    const length = text.length + piece.length
    if (length > MAX_STRING_CHARS)
      throw new PineRuntimeError(`运行时字符串超过单值上限 ${MAX_STRING_CHARS} 字符（字符串转换 请求 ${length}）`)
    text += piece
  })
  return text
}

function writeText(value: PineValue, mode: TextConversionMode, emit: Emit, path: Set<object>): void {
  if (typeof value !== 'object' || value === null) return emit(pineStr(value))
  if (value instanceof PineMap) return emit(mode === 'collection' ? `PineMap(${value.entries.size})` : RECORD_TEXT)
  if (isPineMatrix(value)) return writeRows(value, mode, emit, path)
  const object = value instanceof PineUdtObject ? value : undefined
  const elements = object?.values ?? elementsOf(value)
  if (!elements) return emit(RECORD_TEXT)

  enter(value, path)
  const fields = object && [...object.type.fieldIndexes.keys()]
  emit(object ? `${object.type.name}{` : '[')
  for (const [index, element] of elements.entries()) {
    if (index > 0) emit(', ')
    if (fields) emit(`${fields[index]}: `)
    writeText(element, mode, emit, path)
  }
  emit(object ? '}' : ']')
  path.delete(value)
}

/** Each row is a line of its own. */
function writeRows(matrix: PineMatrix, mode: TextConversionMode, emit: Emit, path: Set<object>): void {
  const { rows, columns, cells } = matrix
  enter(matrix, path)
  for (let row = 0; row < rows; row++) {
    emit(row > 0 ? '\n[' : '[')
    for (let column = 0; column < columns; column++) {
      if (column > 0) emit(', ')
      writeText(cells[row * columns + column]!, mode, emit, path)
    }
    emit(']')
  }
  path.delete(matrix)
}

function writeTuple(tuple: PineValue[], emit: Emit, path: Set<object>): void {
  enter(tuple, path)
  for (const [index, element] of tuple.entries()) {
    if (index > 0) emit(',')
    if (element !== null) writeText(element, 'collection', emit, path)
  }
}

function enter(collection: object, path: Set<object>): void {
  if (path.has(collection)) throw new PineRuntimeError('字符串转换检测到循环容器引用')
  if (path.size >= TEXT_NESTING_LIMIT) throw new PineRuntimeError(`容器嵌套超过上限 ${TEXT_NESTING_LIMIT}`)
  path.add(collection)
}

/** The multiple of the tick that is nearest to the value, without a float's last digits. */
export function roundToTick(value: number, tick: number): number {
  return decimalProduct(Math.round(value / tick), tick)
}
