// Between drawings and their records. A drawing remembers the record it was loaded from, and gives that very record
// back until it is edited: opening a chart changes nothing, and lists of mostly equal drawings share their records.
import type { DrawingAnchor, DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, isJsonObject, listOf } from '#packages/core/records/readFields.ts'
import { DrawingObject } from './DrawingObject.ts'
import { mergeDrawingStyle, readFibLevels } from './DrawingStyle.ts'
import type { DrawingPoint } from './geometry.ts'

/** The range of a date. */
const MAX_TIME_MS = 8.64e15

interface RecordMemory {
  /** The drawing's record. An edit clears it. */
  record: DrawingRecord | undefined
  /** The fields of the loaded record that the drawing's class does not write. */
  foreign: Record<string, unknown>
}

const log = createLogger('DrawingObject')
const memories = new WeakMap<DrawingObject, RecordMemory>()

/** Holds the place of a record that cannot be shown, such as one of a newer version, so that saving does not lose it. */
export class UnknownDrawing extends DrawingObject {
  hitTest(): boolean {
    return false
  }

  render(): void {}
}

export function hasUsablePoints({ points }: DrawingRecord): boolean {
  return Array.isArray(points) && points.every(isAnchor)
}

/** Fills a new drawing of the record's type. Malformed fields of the tool's own cost only those fields. */
export function loadDrawingFromRecord(drawing: DrawingObject, record: DrawingRecord): void {
  const { type, metadata, ...fields } = record
  const isUnknown = drawing instanceof UnknownDrawing
  const data = {
    ...fields,
    points: isUnknown ? [] : readDrawingPoints(record.points),
    style: fieldsOf(record.style),
    visible: record.visible !== false,
    locked: record.locked === true,
    ...(isJsonObject(metadata) && { metadata }),
  }
  try {
    drawing.deserialize({ version: 1, type, data })
  } catch (error) {
    log.warn('Failed to deserialize drawing, using fallback:', error)
    const { id, points, visible, locked } = data
    Object.assign(drawing, { id, points, visible, locked, selected: false, metadata: data.metadata })
    drawing.style = mergeDrawingStyle(drawing.style, data.style)
    if (drawing.text !== undefined && typeof record['text'] === 'string') drawing.text = record['text']
    if (drawing.pathPoints && record['pathPoints']) drawing.pathPoints = readDrawingPoints(record['pathPoints'])
    if (drawing.fibLevels && record['fibLevels']) drawing.fibLevels = readFibLevels(record['fibLevels'])
  }
  const foreign: Record<string, unknown> = { ...record }
  for (const name of Object.keys(drawing.serializeExtra())) delete foreign[name]
  memories.set(drawing, { record, foreign })
}

/** The drawing as it is saved: its points hold time and price only. */
export function toDrawingRecord(drawing: DrawingObject): DrawingRecord {
  let memory = memories.get(drawing)
  if (!memory) memories.set(drawing, (memory = { record: undefined, foreign: {} }))
  return (memory.record ??= buildRecord(drawing, memory.foreign))
}

/** Call this after changing anything of a drawing that is saved. */
export function markEdited(drawing: DrawingObject): void {
  const memory = memories.get(drawing)
  if (memory) memory.record = undefined
}

/** Reads a stored list of points. They get their pixels with the next projection. */
export function readDrawingPoints(stored: unknown): DrawingPoint[] {
  return listOf(stored)
    .filter(isAnchor)
    .map(({ time, price }) => ({ time, price, x: NaN, y: NaN }))
}

function buildRecord(drawing: DrawingObject, foreign: RecordMemory['foreign']): DrawingRecord {
  const { type, data } = drawing.serialize()
  const { metadata: _replaced, ...kept } = foreign
  return {
    ...kept,
    type,
    ...data,
    points: drawing instanceof UnknownDrawing ? (foreign['points'] as DrawingAnchor[]) : data.points.map(withoutPixels),
    ...(drawing.pathPoints && 'pathPoints' in data && { pathPoints: drawing.pathPoints.map(withoutPixels) }),
  }
}

function withoutPixels({ time, price }: DrawingPoint): DrawingAnchor {
  return { time, price }
}

function isAnchor(point: unknown): point is DrawingAnchor {
  const { time, price } = fieldsOf(point)
  return isFiniteNumber(time) && Math.abs(time) <= MAX_TIME_MS && isFiniteNumber(price)
}
