// Reads the surface of an answer block: a small tree of components, whose data lies beside them in one model. Nothing
// of it is trusted. A single fault refuses the whole surface, and the block shows its fallback text.
import { ANSWER_CATALOG_ID, ANSWER_SURFACE_VERSION } from '#packages/core/agent/contract.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import {
  choiceOf,
  isFlag,
  isText,
  itemsOf,
  optionalOf,
  recordOf,
  textOf,
  type Guard,
} from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import {
  isValidAnswerBreadth,
  isValidAnswerChart,
  isValidAnswerComparison,
  isValidAnswerHeatmap,
  isValidAnswerKline,
  isValidAnswerMetricGrid,
  isValidAnswerQuote,
  isValidAnswerTable,
  isValidAnswerTimeline,
  type AnswerBreadthData,
  type AnswerChartData,
  type AnswerComparisonData,
  type AnswerHeatmapData,
  type AnswerKlineData,
  type AnswerMetricGridData,
  type AnswerQuoteData,
  type AnswerTableData,
  type AnswerTimelineData,
} from './answerData.ts'

const LIMITS = AGENT_SCHEMA_LIMITS
type Limits = typeof LIMITS

/** As the service sends it. Parts of the data model that no component reads are not looked at. */
export interface AnswerSurface {
  version: typeof ANSWER_SURFACE_VERSION
  catalogId: typeof ANSWER_CATALOG_ID
  /** The one with the id "root" contains all others. */
  components: SurfaceComponent[]
  dataModel: Partial<Record<keyof typeof DATA_CHECKS, unknown>>
}

export interface SurfaceComponent {
  id: string
  component: SurfaceNode['component']
  accessibility?: { label?: string }
  /** The ids of a column's components. */
  children?: string[]
  /** Where any other component but a notice finds its data: "/table". */
  data?: { path: string }
  [member: string]: unknown
}

/** A component with its data, ready to be drawn. */
export type SurfaceNode = { id: string; label?: string } & (
  | { component: 'Column'; children: SurfaceNode[] }
  | { component: 'Notice'; code: Limits['AnswerNotice']['code']['enum'][number] }
  | { component: 'QuoteCard'; quote: AnswerQuoteData }
  | { component: 'MetricGrid'; metrics: AnswerMetricGridData }
  | {
      component: 'DataTable'
      table: AnswerTableData
      sortable: boolean
      rowAction: Limits['AnswerDataTable']['rowAction']['enum'][number]
    }
  | { component: 'ComparisonTable'; comparison: AnswerComparisonData }
  | { component: 'SeriesChart'; chart: AnswerChartData; kind: Limits['AnswerSeriesChart']['kind']['enum'][number] }
  | { component: 'Heatmap'; heatmap: AnswerHeatmapData }
  | { component: 'BreadthBar'; breadth: AnswerBreadthData }
  | { component: 'Timeline'; timeline: AnswerTimelineData; layout: Limits['AnswerTimeline']['layout']['enum'][number] }
  | { component: 'KlineOverlay'; kline: AnswerKlineData }
)

const DATA_CHECKS = {
  quote: isValidAnswerQuote,
  metrics: isValidAnswerMetricGrid,
  table: isValidAnswerTable,
  trades: isValidAnswerTable,
  comparison: isValidAnswerComparison,
  chart: isValidAnswerChart,
  equity: isValidAnswerChart,
  heatmap: isValidAnswerHeatmap,
  breadth: isValidAnswerBreadth,
  timeline: isValidAnswerTimeline,
  kline: isValidAnswerKline,
}
type DataName = keyof typeof DATA_CHECKS

interface ComponentTraits {
  /** The parts of the data model that it may read. The node holds the data under the first one's name. */
  reads: DataName[]
  members?: Record<string, Guard<unknown>>
}

const DATA_COMPONENTS: Record<Exclude<SurfaceNode['component'], 'Column' | 'Notice'>, ComponentTraits> = {
  QuoteCard: { reads: ['quote'] },
  MetricGrid: { reads: ['metrics'] },
  DataTable: {
    reads: ['table', 'trades'],
    members: { sortable: isFlag, rowAction: choiceOf(LIMITS.AnswerDataTable.rowAction) },
  },
  ComparisonTable: { reads: ['comparison'] },
  SeriesChart: { reads: ['chart', 'equity'], members: { kind: choiceOf(LIMITS.AnswerSeriesChart.kind) } },
  Heatmap: { reads: ['heatmap'] },
  BreadthBar: { reads: ['breadth'] },
  Timeline: { reads: ['timeline'], members: { layout: choiceOf(LIMITS.AnswerTimeline.layout) } },
  KlineOverlay: { reads: ['kline'] },
}

/** The root's depth is 0. */
const MAX_DEPTH = 3

const isComponent = recordOf({
  id: textOf(LIMITS.AnswerColumn.id),
  component: isText,
  accessibility: optionalOf(recordOf({ label: optionalOf(textOf(LIMITS.AnswerAccessibility.label)) })),
})
const isSurface = recordOf({
  components: itemsOf(isComponent, LIMITS.AnswerSurface.components),
  dataModel: isPlainRecord,
})
const isChildren = itemsOf(isText, LIMITS.AnswerColumn.children)
const isNoticeCode = choiceOf(LIMITS.AnswerNotice.code)

/** Returns the tree that begins at "root", or undefined when anything in the surface is wrong. */
export function parseAnswerSurface(surface: unknown): SurfaceNode | undefined {
  if (!isSurface(surface) || !isKnownForm(surface)) return undefined
  const { components, dataModel } = surface
  if (!Object.keys(dataModel).every((name) => Object.hasOwn(DATA_CHECKS, name))) return undefined

  // Each component that is placed leaves this map. So none has two places, and what is left at the end has none.
  const unplaced = new Map<string, Record<string, unknown>>(components.map((component) => [component.id, component]))
  if (unplaced.size < components.length) return undefined
  const root = placeNode('root', 0)
  return unplaced.size === 0 ? root : undefined

  function placeNode(id: string, depth: number): SurfaceNode | undefined {
    const component = unplaced.get(id)
    if (!component || depth > MAX_DEPTH) return undefined
    unplaced.delete(id)
    const content =
      component['component'] === 'Column' ? placeChildren(component, depth) : contentOf(component, dataModel)
    if (!content) return undefined
    const label = (component['accessibility'] as { label?: string } | undefined)?.label
    return { id, ...(label !== undefined && { label }), component: component['component'], ...content } as SurfaceNode
  }

  function placeChildren({ children }: Record<string, unknown>, depth: number) {
    if (!isChildren(children)) return undefined
    const nodes = children.map((id) => placeNode(id, depth + 1))
    return nodes.includes(undefined) ? undefined : { children: nodes }
  }
}

function isKnownForm(surface: Record<string, unknown>): boolean {
  return surface['version'] === ANSWER_SURFACE_VERSION && surface['catalogId'] === ANSWER_CATALOG_ID
}

function contentOf(component: Record<string, unknown>, dataModel: Record<string, unknown>): object | undefined {
  const { component: name, code, data } = component
  if (name === 'Notice') return isNoticeCode(code) ? { code } : undefined
  if (!Object.hasOwn(DATA_COMPONENTS, name as string)) return undefined
  const { reads, members = {} } = DATA_COMPONENTS[name as keyof typeof DATA_COMPONENTS]
  const path = isPlainRecord(data) ? data['path'] : undefined
  const source = reads.find((part) => path === `/${part}`)
  if (!source || !DATA_CHECKS[source](dataModel[source])) return undefined
  const own = Object.keys(members).map((member) => [member, component[member]] as const)
  if (!own.every(([member, value]) => members[member]!(value))) return undefined
  return { [reads[0]!]: dataModel[source], ...Object.fromEntries(own) }
}
