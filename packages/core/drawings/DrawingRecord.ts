import { isJsonObject, listOf } from '#packages/core/records/readFields.ts'

const AI_DRAWING_SOURCE = 'ai-analysis'
const SAVED_AI_LAYER_PREFIX = 'chart-agent-'

export const MAGNET_MODES = ['off', 'weak', 'strong'] as const
export type MagnetMode = (typeof MAGNET_MODES)[number]

/** Where a point of a drawing lies. The time is in epoch milliseconds. */
export interface DrawingAnchor {
  time: number
  price: number
}

export interface DrawingMetadata {
  source?: string
  aiLayerId?: string
  aiLabel?: string
  aiLineType?: 'support' | 'resistance'
  analysisTimestamp?: number
  name?: string
  groupName?: string
  [key: string]: unknown
}

/**
 * A drawing at rest or in transit: in the store, in undo steps and between charts. It holds no pixels, and is never
 * changed in place, so lists may share their records. The fields of its type stand beside the common ones, and fields
 * that nobody here knows are kept, since a newer version may have written them.
 */
export interface DrawingRecord {
  id: string
  type: string
  points: DrawingAnchor[]
  style?: Record<string, unknown>
  visible?: boolean
  locked?: boolean
  metadata?: DrawingMetadata
  zIndex?: number
  createdAt?: number
  updatedAt?: number
  [extra: string]: unknown
}

/** Ids count up from a random start, so that those of two windows or two visits never meet. */
let lastIdNumber = Math.floor(Math.random() * 2 ** 52)

export function newDrawingId(): string {
  return `drawing_${++lastIdNumber}`
}

/** These two select and move drawings, and draw none. */
export function isPointerTool(tool: string): boolean {
  return tool === 'cursor' || tool === 'crosshair'
}

export function isAiDrawing({ metadata }: { metadata?: DrawingMetadata | undefined }): boolean {
  return metadata?.source === AI_DRAWING_SOURCE
}

/** What the AI draws is passing, unless it belongs to a layer that the chart agent keeps. */
export function isSavedDrawing(record: DrawingRecord): boolean {
  const layerId = record.metadata?.aiLayerId
  return !isAiDrawing(record) || (typeof layerId === 'string' && layerId.startsWith(SAVED_AI_LAYER_PREFIX))
}

/**
 * Reads a stored list. Afterwards every record has a type, a list of points and an id of its own; a sound record is
 * passed on as it is. The points themselves are checked by whoever paints them.
 */
export function readDrawingRecords(stored: unknown): DrawingRecord[] {
  const ids = new Set<string>()
  return listOf(stored).flatMap((entry) => {
    if (!isJsonObject(entry) || typeof entry['type'] !== 'string') return []
    // A repaired id is derived rather than new, so that two tabs that read the same list agree on it.
    const stem = typeof entry['id'] === 'string' ? entry['id'] : 'drawing'
    let id = stem
    for (let count = 2; ids.has(id); count++) id = `${stem}~${count}`
    ids.add(id)
    const isSound = id === entry['id'] && Array.isArray(entry['points'])
    return [(isSound ? entry : { ...entry, id, points: listOf(entry['points']) }) as DrawingRecord]
  })
}
