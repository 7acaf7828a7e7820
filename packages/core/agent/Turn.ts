import type { AgentChartContext, BarRange } from './AgentChartContext.ts'
import type { AgentAction } from './actions/AgentAction.ts'
import type { CitedResearchResult } from './clientResearch.ts'
import type { TurnFeedback } from './conversations.ts'
import type { PineDraft } from './pineDraft.ts'
import type { AnswerBlock } from './blocks/AnswerBlock.ts'
import type { Attachment, EntryKind, TurnMode } from './TurnRequest.ts'

export const EVIDENCE_QUALITIES = ['complete', 'partial', 'stale', 'unavailable', 'unknown'] as const
export type EvidenceQuality = (typeof EVIDENCE_QUALITIES)[number]

export const TOOL_STATES = [
  'succeeded',
  'prepared',
  'pending_action',
  'applied',
  'undone',
  'failed',
  'cancelled',
  'rejected',
] as const
export type ToolState = (typeof TOOL_STATES)[number]

export interface ToolStep {
  name: string
  state: ToolState
  errorCode?: string
  /** In a plan: the action that the tool has proposed. */
  actionId?: string
}

export interface AnswerFact {
  label: string
  value: string
  /** The evidence that the value was read from. */
  evidenceId: string
}

/** The bars that an answer rests on. */
export interface MarketDataEvidence {
  id: string
  source: string
  retrievedAt: string
  instrumentId: string
  interval: string
  adjustment: AgentChartContext['adjustment']
  barCount: number
  /** How many of the bars lie in the range that was asked about. */
  visibleBarCount: number
  /** The end of the latest bar. */
  latestBarMs: number
  readiness: 'ready' | 'partial' | 'stale' | 'unavailable'
  quality: EvidenceQuality
}

export const RESEARCH_TOOLS = [
  'calculate_summary',
  'read_news_evidence',
  'read_fundamental_evidence',
  'read_company_financials',
  'read_announcements',
] as const

/** What a research tool worked on. Texts may be empty, but for the instrument and the interval. */
export interface ResearchTarget extends BarRange {
  instrumentId: string
  interval: string
  adjustment: AgentChartContext['adjustment']
  name: string
  displaySymbol: string
  exchange: string
  currency: string
  timezone: string
  source: 'current_chart' | 'named' | 'history'
  rangeKind: 'visible' | 'selected' | 'recent' | 'dates'
}

/** Evidence about an instrument. Its other fields depend on the tool that gave it. */
export interface InstrumentEvidence {
  id: string
  instrumentId: string
  [field: string]: unknown
}

export interface ResearchResult {
  toolName: (typeof RESEARCH_TOOLS)[number]
  state: 'succeeded' | 'failed' | 'rejected'
  errorCode?: string
  target: ResearchTarget
  facts: AnswerFact[]
  /** What the tool could not find out. */
  unknowns: string[]
  /** Always there when the tool has succeeded. */
  evidence?: MarketDataEvidence
  newsEvidence?: InstrumentEvidence
  fundamentalEvidence?: InstrumentEvidence
  companyFinancialEvidence?: InstrumentEvidence
  announcementEvidence?: InstrumentEvidence
}

export interface DatasetColumn {
  key: string
  label: string
  unit: string
  kind: 'text' | 'date' | 'number'
}

export interface DatasetEvidence {
  id: string
  dataset: string
  label: string
  source: string
  scopeNote: string
  retrievedAt: string
  /** Eight digits: year, month, day. */
  cutoffDate: string
  instrumentId?: string
  query: Record<string, string>
  quality: 'partial' | 'unavailable'
  limitReached: boolean
  columns: DatasetColumn[]
  /** One cell for each column. */
  rows: (string | number | null)[][]
}

export interface WebEvidence {
  id: string
  source: string
  query: string
  retrievedAt: string
  scopeNote: string
  contentKind: 'search_snippets'
  quality: 'partial' | 'unavailable'
  items: { id: string; title: string; url: string; snippet: string; publishedAt?: string }[]
}

/** Evidence that the page shows on a card of its own. The other fields depend on the kind. */
export interface AnalysisEvidence {
  id: string
  kind: string
  source: string
  quality: EvidenceQuality
  [field: string]: unknown
}

export interface KeyLevel {
  price: number
  label: string
  kind: 'support' | 'resistance' | 'other'
  evidenceIds: string[]
  sourceType?: 'inference' | 'measurement'
}

export interface AnswerSections {
  conclusion?: string
  keyLevels: KeyLevel[]
  basis: { text: string; evidenceIds: string[] }[]
  risks: string[]
  sources: string[]
}

/** A name in the question that fits no instrument, or several. */
export interface TargetClarification {
  query: string
  state: 'ambiguous' | 'not_found'
  candidates: { instrumentId: string; name: string; symbol: string }[]
}

/** Tells how the entry was used. */
export interface AttachedEntry {
  kind: EntryKind
  instrumentId?: string
  dataDate?: string
  /** Whether parts of its data had to be left out. */
  truncated?: boolean
}

const TURN_STATUSES = ['completed', 'pending_action', 'failed', 'cancelled'] as const
export type TurnStatus = (typeof TURN_STATUSES)[number]

/** A question with its answer. */
export interface Turn {
  id: string
  conversationId: string
  question: string
  mode: TurnMode
  status: TurnStatus
  /** The context of the request. */
  context: AgentChartContext | null
  /** Of a turn without a context: empty. */
  contextHash: string
  createdAt: string
  attachments?: Attachment[]
  answer: {
    /** The text, in markdown. */
    interpretation: string
    facts: AnswerFact[]
    unknowns: string[]
  }
  /** The bars of the context's chart; empty when the answer uses none. */
  evidence: Partial<MarketDataEvidence>
  /** What else the answer rests on. */
  evidenceSet?: InstrumentEvidence[]
  usage: Record<string, unknown>
  answerSections?: AnswerSections
  answerBlocks?: AnswerBlock[]
  researchResults?: ResearchResult[]
  datasetEvidence?: DatasetEvidence[]
  webEvidence?: WebEvidence[]
  analysisEvidence?: AnalysisEvidence[]
  /** What the page has computed and sent, as the answer has used it. */
  clientResearch?: CitedResearchResult[]
  toolSteps?: ToolStep[]
  followUps?: string[]
  targetClarifications?: TargetClarification[]
  entry?: AttachedEntry
  action?: AgentAction
  /** More than one is a plan, and `action` is then its first step. */
  actions?: AgentAction[]
  /** The script that the answer has written. */
  pineDraft?: PineDraft
  sourceTurnId?: string
  /** Whether the user has ended the turn before it was finished. */
  stopped?: boolean
  /** What the user thinks of the answer. */
  feedback?: TurnFeedback
}

/** The answer of GET `conversations/<id>`. */
export interface AgentConversation {
  id: string
  title: string
  /** Null for a conversation in no project. */
  projectId?: string | null
  createdAt: string
  turns: Turn[]
}
