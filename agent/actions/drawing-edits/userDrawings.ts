import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { UserDrawingsSnapshot } from '#packages/core/agent/workspaceState.ts'
import { isAiDrawing, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { jsonBytes } from '#packages/core/records/jsonBytes.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { cutText, trimmedText } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'

type DrawingSummary = UserDrawingsSnapshot['drawings'][number]

const CHART_ID = /^chart-\d$/
const MAX_INSTRUMENT_ID_LENGTH = 64
const MAX_DRAWINGS = 60
/** The service is told of no more. */
export const MAX_COUNTED_DRAWINGS = 999
const MAX_BYTES = 16_000
const MAX_POINTS = 8
const LIMITS = { id: 100, type: 40, text: 80, name: 40 }
const COLOR = /^#[\da-f]{3,8}$/i
const REVISION_LENGTH = 16
/** A smaller time is one in seconds, as old drawings have them. */
const LEAST_MS = 1e11

/** The agent may only touch what the user has drawn. Its own marks have tools of their own. */
export function isUserDrawing(drawing: Pick<DrawingRecord, 'metadata'>): boolean {
  return !isAiDrawing(drawing)
}

/** Changes with anything that can be seen of the drawing, but not when it is only brought to the front. */
export function drawingRevision(drawing: DrawingRecord): string {
  const { type, points, style, visible = true, locked = false } = drawing
  const anchors = points.map(({ time, price }) => [time, price])
  const seen = [type, anchors, style, drawing['fibLevels'], drawing['text'], visible, locked]
  return sha256Hex(JSON.stringify(seen)).slice(0, REVISION_LENGTH)
}

/**
 * Describes what the user has drawn on the question's chart, the topmost first. Undefined during a replay, whose chart
 * shows drawings on bars that the agent may not know.
 */
export function userDrawingsSnapshot(
  { chartId, instrumentId, replayCutoffMs }: AgentChartContext,
  drawings: readonly DrawingRecord[],
): UserDrawingsSnapshot | undefined {
  const isNamed = instrumentId !== '' && instrumentId.length <= MAX_INSTRUMENT_ID_LENGTH
  if (replayCutoffMs !== undefined || !CHART_ID.test(chartId) || !isNamed) return undefined
  const own = drawings.map((drawing, index) => ({ drawing, index })).filter(({ drawing }) => isUserDrawing(drawing))
  const topmostFirst = own.toSorted((a, b) => (b.drawing.zIndex ?? 0) - (a.drawing.zIndex ?? 0) || b.index - a.index)
  const summaries = topmostFirst.flatMap(({ drawing }) => drawingSummary(drawing) ?? []).slice(0, MAX_DRAWINGS)
  const snapshot = { chartId, instrumentId, total: Math.min(own.length, MAX_COUNTED_DRAWINGS), drawings: summaries }
  while (summaries.length > 0 && jsonBytes(snapshot) > MAX_BYTES) summaries.pop()
  return snapshot
}

export function drawingSummary(drawing: DrawingRecord): DrawingSummary | undefined {
  const { id, type, visible, locked, metadata, style } = drawing
  if (!isWithin(id, LIMITS.id) || !isWithin(type, LIMITS.type)) return undefined
  const color = style?.['lineColor'] ?? drawing['color']
  return withoutUndefined<DrawingSummary>({
    id,
    rev: drawingRevision(drawing),
    type,
    points: drawing.points.flatMap(toPoint).slice(0, MAX_POINTS),
    visible: visible === false ? false : undefined,
    locked: locked === true ? true : undefined,
    text: textOf(drawing['text'], LIMITS.text),
    name: textOf(metadata?.name, LIMITS.name),
    group: textOf(fieldsOf(metadata)['groupName'], LIMITS.name),
    color: typeof color === 'string' && COLOR.test(color) ? color : undefined,
  })
}

function toPoint({ time, price }: DrawingRecord['points'][number]): DrawingSummary['points'] {
  if (!isFiniteNumber(time) || !isFiniteNumber(price) || time <= 0) return []
  const timeMs = Math.round(time < LEAST_MS ? time * SECOND_MS : time)
  return Number.isSafeInteger(timeMs) ? [{ timeMs, price }] : []
}

function textOf(value: unknown, maxLength: number): string | undefined {
  return cutText(trimmedText(value), maxLength) || undefined
}

function isWithin(text: string, maxLength: number): boolean {
  return text !== '' && text.length <= maxLength
}
