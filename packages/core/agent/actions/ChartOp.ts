import { DRAWN_SHAPE_TYPES, turnIdOfShape } from './agentLayer.ts'
import { isValidIndicatorNoteEvidence, type IndicatorNoteEvidence } from '#packages/core/analysis/agentNoteChecks.ts'
import { isReplaySpeed } from '#packages/core/chart/replaySpeed.ts'
import { ADVANCED_INDICATOR_TYPES, type AdvancedIndicatorType } from '#packages/core/indicators/IndicatorConfig.ts'
import { splitCustomTimeframe } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isFlag, isText } from '#packages/core/records/guards.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'

export const MAX_CHART_OPS = 8
export const MAX_SHAPES = 16
/** Long enough to name every reason for a level, in any language. */
export const MAX_SHAPE_TEXT_LENGTH = 100
export const MAX_REPLAY_STEPS = 100

export const CLEAR_SCOPES = ['indicators', 'scripts', 'all'] as const
/** Rows and columns. */
export const CHART_GRIDS = ['1x1', '1x2', '1x3', '2x1', '2x2', '2x3', '3x1', '3x2', '3x3'] as const

export function chartCountOf(grid: (typeof CHART_GRIDS)[number]): number {
  const [rows, cols] = grid.split('x').map(Number)
  return rows! * cols!
}

/** Something that the agent does to the charts. An action holds one to eight of them. */
export type ChartOp =
  | { kind: 'indicator'; indicator: IndicatorOp }
  | { kind: 'indicator_clear'; scope: (typeof CLEAR_SCOPES)[number] }
  | ResearchToolOp
  | { kind: 'draw'; shapes: AgentShape[] }
  /** Each shape names a drawing of the agent, and holds what is needed to draw it again. */
  | { kind: 'erase'; shapes: AgentShape[] }
  | IndicatorNoteEvidence
  | ViewOp
  | { kind: 'layout'; layout: (typeof CHART_GRIDS)[number] }
  | DisplayOp
  /** The id is a `toWireTemplateId`. */
  | { kind: 'template'; templateId: string; templateName: string }
  | { kind: 'panel'; panel: string }
  | ReplayOp

export type ChartOpKind = ChartOp['kind']
export type ChartOpOf<Kind extends ChartOpKind> = Extract<ChartOp, { kind: Kind }>

export interface IndicatorOp {
  op: 'open' | 'close' | 'configure'
  /** The type of a built-in indicator, or the id under which the request lists a script. */
  indicatorId: string
  params?: Record<string, unknown>
  style?: IndicatorStyleChange
  visible?: boolean
  visibleTimeframes?: string[]
  source?: string
  panel?: 'main' | 'sub'
}

/** One entry for each line. Null leaves that line as it is. */
export interface IndicatorStyleChange {
  colors?: (string | null)[]
  lineStyles?: (string | null)[]
  lineWidth?: number
  lineWidths?: (number | null)[]
  lineVisibility?: (boolean | null)[]
}

export interface ResearchToolOp {
  kind: 'research_tool'
  op: 'open' | 'close' | 'configure'
  tool: AdvancedIndicatorType
  /** For "configure". */
  params?: Record<string, unknown>
}

export interface AgentShape {
  /** A `shapeIdOf`. */
  id: string
  type: string
  points: { timeMs: number; price: number }[]
  tone: ShapeTone
  text?: string
  lineStyle?: 'solid' | 'dashed'
  /** As the user has asked for it. Without it, the tone tells the color. */
  look?: ShapeLook
  fibLevels?: number[]
}

export interface ShapeLook {
  /** As `#rrggbb`. */
  color?: string
  /** In CSS px. */
  lineWidth?: number
  lineStyle?: 'solid' | 'dashed' | 'dotted'
}

export const SHAPE_TONES = ['support', 'resistance', 'bullish', 'bearish', 'neutral'] as const
export type ShapeTone = (typeof SHAPE_TONES)[number]

export type ViewOp =
  /** `customTimeframe` goes with the interval "custom". Its id is one such as "custom_90m". */
  | { kind: 'view'; op: 'set_timeframe'; interval: string; customTimeframe?: { id: string; label: string } }
  | { kind: 'view'; op: 'zoom_range'; fromMs: number; toMs: number }
  | { kind: 'view'; op: 'scroll_to'; barMs: number }

export type DisplayOp =
  | { kind: 'display'; op: 'set_chart_type'; chartType: string }
  | { kind: 'display'; op: 'set_scale'; scale: string }
  | { kind: 'display'; op: 'set_volume_pane'; volumePane: boolean }
  | { kind: 'display'; op: 'set_display'; display: Record<string, unknown> }
  | { kind: 'display'; op: 'set_chart_params'; chartParams: Record<string, unknown> }
  | { kind: 'display'; op: 'set_magnet'; magnet: string }

export type ReplayOp =
  | { kind: 'replay'; op: 'start'; barMs: number }
  | { kind: 'replay'; op: 'play'; speed?: number }
  | { kind: 'replay'; op: 'set_speed'; speed: number }
  | { kind: 'replay'; op: 'step'; steps: number }
  | { kind: 'replay'; op: 'pause' | 'exit' }

export const OP_STATUSES = ['applied', 'skipped', 'failed', 'undone'] as const
export type ChartOpStatus = (typeof OP_STATUSES)[number]

/** What has become of one operation, as the service keeps it. */
export interface ChartOpReceipt {
  /** The operation's position in the action. */
  index: number
  status: ChartOpStatus
  objectIds: string[]
  /** How many shapes or notes of an applied operation were left out. */
  skippedShapes?: number
  errorCode?: string
}

const TEMPLATE_ID = /^[a-z0-9]{6,40}$/

/** Ids of templates hold signs that don't travel. */
export function toWireTemplateId(templateId: string): string {
  return templateId.toLowerCase().replaceAll(/[^a-z0-9]/g, '')
}

type Fields = Record<string, unknown>

/** What must hold for each kind. Service and page judge by the same rows, and the page knows besides which panels exist. */
const CHECKS: Record<ChartOpKind, (op: Fields) => boolean> = {
  indicator: ({ indicator }) =>
    isPlainRecord(indicator) &&
    isOneOf(indicator['op'], ['open', 'close', 'configure']) &&
    isText(indicator['indicatorId']),
  indicator_clear: ({ scope }) => isOneOf(scope, CLEAR_SCOPES),
  research_tool: ({ op, tool, params }) =>
    isOneOf(tool, ADVANCED_INDICATOR_TYPES) &&
    (isOneOf(op, ['open', 'close']) || (op === 'configure' && isPlainRecord(params))),
  draw: ({ shapes }) => isListOf(shapes, MAX_SHAPES, isAgentShape),
  erase: ({ shapes }) => isListOf(shapes, MAX_SHAPES, isAgentShape),
  indicator_note: isValidIndicatorNoteEvidence,
  view: isViewOp,
  layout: ({ layout }) => isOneOf(layout, CHART_GRIDS),
  display: isValidDisplayOp,
  template: ({ templateId, templateName }) =>
    isText(templateId) && TEMPLATE_ID.test(templateId) && isText(templateName),
  panel: ({ panel }) => isText(panel) && panel !== '',
  replay: isValidReplayOp,
}

export function isValidChartOp(op: unknown): op is ChartOp {
  if (!isPlainRecord(op)) return false
  const { kind } = op
  return isText(kind) && Object.hasOwn(CHECKS, kind) && CHECKS[kind as ChartOpKind](op)
}

export function isValidDisplayOp(op: Fields): boolean {
  switch (op['op']) {
    case 'set_chart_type':
      return isText(op['chartType'])
    case 'set_scale':
      return isText(op['scale'])
    case 'set_volume_pane':
      return isFlag(op['volumePane'])
    case 'set_display':
      return isPlainRecord(op['display'])
    case 'set_chart_params':
      return isPlainRecord(op['chartParams'])
    case 'set_magnet':
      return isText(op['magnet'])
    default:
      return false
  }
}

/** Only a start names a bar. */
export function isValidReplayOp({ op, barMs, speed, steps }: Fields): boolean {
  if (op === 'start') return Number.isSafeInteger(barMs) && (barMs as number) > 0
  if (barMs !== undefined) return false
  switch (op) {
    case 'exit':
    case 'pause':
      return true
    case 'play':
      return speed === undefined || isReplaySpeed(speed)
    case 'set_speed':
      return isReplaySpeed(speed)
    case 'step':
      return Number.isSafeInteger(steps) && (steps as number) >= 1 && (steps as number) <= MAX_REPLAY_STEPS
    default:
      return false
  }
}

/** Whether a zoom lies on the chart is found out where its bars are. */
function isViewOp({ op, interval, customTimeframe }: Fields): boolean {
  if (op !== 'set_timeframe') return op === 'zoom_range' || op === 'scroll_to'
  if (interval !== 'custom') return true
  const { id, label } = isPlainRecord(customTimeframe) ? customTimeframe : {}
  return isText(id) && splitCustomTimeframe(id) !== null && isText(label)
}

function isAgentShape(shape: unknown): shape is AgentShape {
  if (!isPlainRecord(shape) || turnIdOfShape(shape['id']) === undefined) return false
  const { type, points } = shape
  return (
    isText(type) &&
    Object.hasOwn(DRAWN_SHAPE_TYPES, type) &&
    Array.isArray(points) &&
    points.every((point) => isPlainRecord(point) && isFiniteNumber(point['timeMs']) && isFiniteNumber(point['price']))
  )
}

function isListOf(value: unknown, maxItems: number, isItem: (item: unknown) => boolean): boolean {
  return Array.isArray(value) && value.length >= 1 && value.length <= maxItems && value.every(isItem)
}
