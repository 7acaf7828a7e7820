// Asking about something that the user has drawn.
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { formatAskBarDate, formatAskPrice } from '#agent/asking/entry/askTexts.ts'
import { entryObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { t } from '#app/i18n/i18n.ts'
import { BUILTIN_DRAWING_TYPES } from '#chart/drawings/catalogue/drawingTypes.ts'
import { clipEntryText, normalizeEntryTimeMs } from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import type { DrawingAnchor } from '#packages/core/drawings/DrawingRecord.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { chartObjectBase, type ChartAskPayload } from './ChartAskPayload.ts'
import { timeframeAskLabel } from './timeframeAskLabel.ts'

const MAX_TOOL_LENGTH = 32
const MAX_POINTS = 8

/** The points of a stroke or a note say nothing about the price. */
const UNASKED_TYPES = { ...BUILTIN_DRAWING_TYPES.brush, ...BUILTIN_DRAWING_TYPES.text }

/** These mark moments, and stand at no price. */
const TIMED_TYPES = ['verticalLine', 'dateRange', 'fibTimeZone', 'fibTrendTime', 'cycleLines', 'timeCycles', 'sineLine']

interface AskedDrawing {
  stock: StockInfo
  timeframe: string
  /** A `DrawingType`. */
  type: string
  /** What the user calls it. */
  tool: string
  points: readonly DrawingAnchor[]
  chartIndex: number
}

/** Null for a drawing that the question could not place on the chart. */
export function drawingAskPayload({ stock, type, chartIndex, ...asked }: AskedDrawing): ChartAskPayload | null {
  const mention = instrumentMentionFor(stock)
  const timeframe = timeframeAskLabel(asked.timeframe)
  const tool = asked.tool.trim()
  const pointText = ({ time, price }: DrawingAnchor) =>
    TIMED_TYPES.includes(type) ? formatAskBarDate(time, stock, asked.timeframe) : formatAskPrice(price, stock)
  const points = [...new Set(asked.points.slice(0, MAX_POINTS).map(pointText))]
    .filter(Boolean)
    .join(t('askAi.value.itemSeparator'))
  if (!mention || !timeframe || !tool || !points || Object.hasOwn(UNASKED_TYPES, type)) return null
  return {
    scene: 'chart.drawing',
    values: { symbol: mention.label, timeframe, tool, points },
    mentions: mention.mentions,
    stock,
    chartIndex,
    extras: () => ({
      data: drawingObjectEntry({ ...asked, stock, fallbackTimeMs: Date.now() }),
      object: entryObjectKey('stock-chart', stock.instrumentId),
    }),
  }
}

/** A point without a time of its own, as an old horizontal line has it, counts for now. */
function drawingObjectEntry({
  stock,
  timeframe,
  tool,
  points,
  fallbackTimeMs,
}: Pick<AskedDrawing, 'stock' | 'timeframe' | 'tool' | 'points'> & { fallbackTimeMs: number }): EntryData | null {
  const base = chartObjectBase(stock, timeframe)
  const name = clipEntryText(tool, MAX_TOOL_LENGTH)
  const anchors = points
    .filter(({ price }) => isFiniteNumber(price))
    .slice(0, MAX_POINTS)
    .map(({ time, price }) => ({ timeMs: normalizeEntryTimeMs(Math.round(time)) ?? fallbackTimeMs, price }))
  if (!base || !name || anchors.length === 0) return null
  return { kind: 'chart_object', object: 'drawing', ...base, drawing: { tool: name, points: anchors } }
}
