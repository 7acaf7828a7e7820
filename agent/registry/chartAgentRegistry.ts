// Where the parts of the agent join it: each registers by name what it adds, when the panel's code loads.
import type { ComponentType } from 'react'
import type { AgentCapabilities } from '#packages/core/agent/AgentCapabilities.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { ClientResearchSnapshot } from '#packages/core/agent/clientResearch.ts'
import { isKnownEvidence, type EvidenceOf, type KnownEvidence } from '#packages/core/agent/evidence/analysisEvidence.ts'
import type { AnalysisEvidence, Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest, TurnRequestExtras } from '#packages/core/agent/TurnRequest.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'

type EvidenceValidator = (item: AnalysisEvidence) => boolean
/** Renders nothing for an item of another kind. */
type EvidenceRenderer = ComponentType<{ turnId: string; item: KnownEvidence }>

/** Keys of the texts that a tool's line of progress shows. */
export interface ToolStateKeys {
  pending: string
  applied: string
}

export interface RequestExtraInput {
  policy: AgentCapabilities | undefined
  request: TurnRequest
  /** The parts of a request that the user has switched off. */
  off: ReadonlySet<string>
}

type RequestExtraProducer = (input: RequestExtraInput) => Partial<TurnRequest>

/** Describes what the analyses of a chart have found, or returns undefined when they have found nothing. */
type ClientResearchCollector = (chartIndex: number, context: AgentChartContext) => ClientResearchSnapshot | undefined

/** Lists the indicators that the agent may put on a chart. */
type IndicatorCollector = (policy: AgentCapabilities | undefined) => TurnRequest['indicators']

const EXTRA_FIELDS = [
  'userDrawings',
  'watchlistGroups',
  'layout',
  'chartDisplay',
  'screenSpec',
  'customTimeframes',
  'replay',
  'drawingCompositions',
  'clientSettings',
] as const satisfies (keyof TurnRequestExtras)[]

export const chartAgentRegistry = {
  evidenceValidators: new Map<string, EvidenceValidator>(),
  evidenceRenderers: new Map<string, EvidenceRenderer>(),
  toolStates: new Map<string, ToolStateKeys>(),
  requestExtras: new Map<string, RequestExtraProducer>(),
  clientResearch: undefined as ClientResearchCollector | undefined,
  indicators: undefined as IndicatorCollector | undefined,
}

/** The evidence that passes its checks. A faulty item is left out, and the others are shown. */
export function analysisEvidenceOf({ analysisEvidence }: Turn): KnownEvidence[] {
  return Array.isArray(analysisEvidence) ? (analysisEvidence as unknown[]).filter(isValidAnalysisEvidence) : []
}

/** The structure analyses stand in the answer itself. */
export function structureItemsOf(turn: Turn): EvidenceOf<'structure_analysis'>[] {
  return analysisEvidenceOf(turn).filter((item) => item.kind === 'structure_analysis')
}

/** Whether a card may show the item. Kinds that the page has always known need no validator. */
export function isValidAnalysisEvidence(item: unknown): item is KnownEvidence {
  if (isKnownEvidence(item)) return true
  const kind = isRecord(item) ? item['kind'] : undefined
  const validator = typeof kind === 'string' ? chartAgentRegistry.evidenceValidators.get(kind) : undefined
  return validator?.(item as unknown as AnalysisEvidence) ?? false
}

/** Says how an item of a further kind is checked. Without a validator, evidence of an unknown kind isn't shown. */
export function registerEvidenceValidator(kind: string, validator: EvidenceValidator): void {
  register(chartAgentRegistry.evidenceValidators, 'evidence validator', kind, validator)
}

/** Gives the card that shows evidence of this kind. */
export function registerEvidenceRenderer(kind: string, renderer: EvidenceRenderer): void {
  register(chartAgentRegistry.evidenceRenderers, 'evidence renderer', kind, renderer)
}

export function registerToolStates(toolName: string, keys: ToolStateKeys): void {
  register(chartAgentRegistry.toolStates, 'tool states', toolName, keys)
}

/** The producer is asked for each question, and may return any of the `TurnRequestExtras`. */
export function registerRequestExtra(name: string, producer: RequestExtraProducer): void {
  register(chartAgentRegistry.requestExtras, 'request extra', name, producer)
}

export function registerClientResearch(collector: ClientResearchCollector): void {
  chartAgentRegistry.clientResearch = collector
}

export function registerIndicators(collector: IndicatorCollector): void {
  chartAgentRegistry.indicators = collector
}

/** Asks the producers in the order of their names. Where two give the same field, the later one wins. */
export function collectRequestExtras(input: RequestExtraInput): TurnRequestExtras {
  const extras: TurnRequestExtras = {}
  for (const name of [...chartAgentRegistry.requestExtras.keys()].sort()) {
    const produced = Object.entries(chartAgentRegistry.requestExtras.get(name)!(input))
    Object.assign(
      extras,
      Object.fromEntries(produced.filter(([field, value]) => isExtra(field) && value !== undefined)),
    )
  }
  return extras
}

function isExtra(field: string): boolean {
  return (EXTRA_FIELDS as readonly string[]).includes(field)
}

/** A name that is taken is a mistake in the code, and must not replace the other entry silently. */
function register<Entry>(entries: Map<string, Entry>, subject: string, name: string, entry: Entry): void {
  if (!name) throw new Error(`chart-agent registry: empty ${subject} name`)
  if (entries.has(name)) throw new Error(`chart-agent registry: ${subject} ${name} registered twice`)
  entries.set(name, entry)
}
