import { createDrawingByType } from '#chart/drawings/catalogue/createDrawingByType.ts'
import { AGENT_COLORS } from '#chart/drawings/model/drawingColors.ts'
import { loadDrawingFromRecord, markEdited, toDrawingRecord } from '#chart/drawings/model/drawingRecords.ts'
import { chosenColor } from '#chart/drawings/style/drawingColor.ts'
import { layerIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import { MAX_SHAPE_TEXT_LENGTH, type AgentShape, type ShapeTone } from '#packages/core/agent/actions/ChartOp.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { cutText, trimmedText } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'

const MAX_FIB_LEVELS = 10
const FILL_OPACITY = 0.08

/** The colours of the answers' key levels. None of them is a price colour, which would claim a rise or a fall. */
const TONE_COLORS: Record<ShapeTone, string> = {
  support: AGENT_COLORS.cyan,
  bullish: AGENT_COLORS.cyan,
  resistance: AGENT_COLORS.fuchsia,
  bearish: AGENT_COLORS.fuchsia,
  neutral: AGENT_COLORS.gold,
}

const FILLED_TYPES: readonly string[] = ['rectangle', 'parallelChannel', 'longPosition', 'shortPosition']
const TEXT_TYPES: readonly string[] = ['text', 'callout']

/** The drawing that a shape of the agent becomes. */
export function toAgentDrawing(turnId: string, shape: AgentShape, analysisTimestamp: number): DrawingRecord {
  const { id, type, tone, look = {} } = shape
  const color = look.color ? chosenColor(look.color) : (TONE_COLORS[tone] ?? TONE_COLORS.neutral)
  const text = cutText(trimmedText(shape.text), MAX_SHAPE_TEXT_LENGTH) || undefined
  const levels = type === 'fibTimeZone' ? undefined : shape.fibLevels?.filter(isFiniteNumber).slice(0, MAX_FIB_LEVELS)
  return withoutUndefined<DrawingRecord>({
    id,
    type,
    points: shape.points.map(({ timeMs, price }) => ({ time: timeMs, price })),
    style: {
      lineColor: color,
      lineWidth: look.lineWidth ?? 1,
      lineStyle: look.lineStyle ?? (shape.lineStyle === 'dashed' ? 'dashed' : 'solid'),
      ...(text && { showLabel: true }),
      ...(FILLED_TYPES.includes(type) && { fillColor: color, fillOpacity: FILL_OPACITY }),
      ...(TEXT_TYPES.includes(type) && { fontColor: color }),
    },
    visible: true,
    locked: true,
    text,
    fibLevels: levels?.map((value) => ({ value, visible: true })),
    metadata: withoutUndefined({
      source: 'ai-analysis',
      aiLayerId: layerIdOf(turnId),
      aiLabel: text,
      aiLineType: tone === 'support' || tone === 'resistance' ? tone : undefined,
      // Without one, the list of drawings shows the name of its tool in the reader's language.
      name: text,
      analysisTimestamp,
    }),
  })
}

/** Whether the drawing still is what the agent has drawn. Hiding it, or laying it over others, changes nothing of that. */
export function isAsDrawn(drawing: DrawingRecord, turnId: string, shape: AgentShape): boolean {
  const drawn = toAgentDrawing(turnId, shape, 0)
  const style = Object.fromEntries(Object.keys(drawn.style!).map((name) => [name, drawing.style?.[name]]))
  const [present, original] = [asCompleted(drawing), asCompleted(drawn)]
  return (
    drawing.type === drawn.type &&
    drawing.metadata?.aiLayerId === drawn.metadata!.aiLayerId &&
    trimmedText(present['text']) === trimmedText(original['text']) &&
    isSameJson(present.points, original.points) &&
    isSameJson(style, drawn.style)
  )
}

/** The record with what its tool adds on loading, such as the stop of a position, or words for a text that has none. */
function asCompleted(record: DrawingRecord): DrawingRecord {
  const drawing = createDrawingByType(record.type)
  if (!drawing) return record
  loadDrawingFromRecord(drawing, record)
  markEdited(drawing)
  return toDrawingRecord(drawing)
}
