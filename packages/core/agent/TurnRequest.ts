import type { ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'
import type { AgentChartContext } from './AgentChartContext.ts'
import type { ClientResearchSnapshot } from './clientResearch.ts'
import type { TURN_PRESETS } from './contract.ts'
import type {
  AgentChartDisplay,
  AgentIndicators,
  AgentLayout,
  AgentReplay,
  AgentTimeframes,
  ClientSettingsSnapshot,
  DrawingCompositionsSnapshot,
  UserDrawingsSnapshot,
} from './workspaceState.ts'

export const TURN_MODES = ['auto', 'pine_indicator', 'pine_strategy', 'pine_run', 'mark_key_levels'] as const
export type TurnMode = (typeof TURN_MODES)[number]

/**
 * Where the words of a question came from. What the agent may do is judged by that, because some questions may hold what
 * somebody else has written (`requiresConfirmation`).
 */
export const TURN_ORIGINS = [
  /** By the user, or by the panel as one of its own examples. */
  'typed',
  'prefill',
  'edited_prefill',
  'follow_up',
  'clarification',
  'pine_fix',
  'one_click',
  'checkup',
  'card',
  'direct',
  'research',
] as const
export type TurnOrigin = (typeof TURN_ORIGINS)[number]

export interface Attachment {
  /** As the upload service returned it. */
  objectKey: string
}

export interface Mention {
  kind: 'instrument' | 'script' | 'alert'
  id: string
  name: string
}

export interface ScriptError {
  line?: number
  column?: number
  message: string
}

/** What is to be repaired: the script that came with the entry, or the draft of an earlier answer. */
export interface PineFix {
  entryScript?: true
  draftTurnId?: string
  errors?: ScriptError[]
}

export const ENTRY_KINDS = [
  'chart_object',
  'training',
  'backtest',
  'optimization',
  'script',
  'news',
  'community_script',
  'plate',
  'alert_trigger',
  'market_row',
  'research_card',
  'orderflow',
  'daily_brief',
  'dragon',
  'review',
  'lesson',
] as const
export type EntryKind = (typeof ENTRY_KINDS)[number]

/** What another screen tells of the object that the question is about. The other fields depend on the kind. */
export interface EntryData {
  kind: EntryKind
  [field: string]: unknown
}

/** A question that was asked from another screen. */
export interface AgentEntry {
  /** The asking screen, such as "review.market". */
  scene: string
  intent: string
  /** "fill" leaves the question in the composer, "direct" sends it at once. */
  dispatch: 'fill' | 'direct'
  /** Identifies the object. Questions about the same object share a conversation. */
  key?: string
  /** Absent when the user has switched it off. */
  data?: EntryData
}

/** The timeframes of a structure analysis. The primary one is among them. */
export interface StructureChoice {
  selected: string[]
  primary: string
}

/** An alert at one of the levels that a structure analysis has found. */
export interface DirectAction {
  kind: 'price_alert'
  /** The answer that holds the analysis. */
  turnId: string
  evidenceId: string
  /** The place of the level in the analysis. */
  levelRef: number
}

/** What registered producers may add to a request. The issue that sends a field gives it its type. */
export interface TurnRequestExtras {
  userDrawings?: UserDrawingsSnapshot
  watchlistGroups?: unknown
  layout?: AgentLayout
  chartDisplay?: AgentChartDisplay
  screenSpec?: ScreenSpec
  customTimeframes?: AgentTimeframes
  replay?: AgentReplay
  drawingCompositions?: DrawingCompositionsSnapshot
  clientSettings?: ClientSettingsSnapshot
}

/** The question as it is sent, saved for a reload, and sent again. */
export interface TurnRequest extends TurnRequestExtras {
  /** A new UUID for each new question. Sending the same request again keeps it, and gets the turn that it has started. */
  idempotencyKey: string
  mode: TurnMode
  question: string
  /** Null when the question is about no chart. */
  context: AgentChartContext | null
  /** Whether the model reasons before it answers. */
  thinking: 'on' | 'off'
  /** The version of the page. */
  clientVersion: string
  attachments?: Attachment[]
  /** The conversation to continue. The first question of a new one may name its project instead. */
  conversationId?: string
  projectId?: string
  /** The turn whose script draft is to be refined. */
  refineDraftId?: string
  preset?: (typeof TURN_PRESETS)[keyof typeof TURN_PRESETS]
  structure?: StructureChoice
  /** The watchlist group of a checkup. */
  checkupGroupId?: string
  /** The action behind the button of a card that started this question. */
  directAction?: DirectAction
  /** The instrument that the answer must be about. */
  presetTarget?: { instrumentId: string }
  /** The turn that holds the script, and where the script runs. */
  pineDraftTurnId?: string
  pineRunTarget?: 'editor'
  /** The turn whose key levels are to be drawn. */
  sourceTurnId?: string
  /** Those that the agent may use, and those on the chart. */
  indicators?: AgentIndicators
  /** What the page's own analyses show on the chart. */
  clientResearch?: ClientResearchSnapshot
  origin?: TurnOrigin
  /** A locale of the page, such as "zh-TW". */
  responseLanguage?: string
  pineFix?: PineFix
  modelId?: string
  mentions?: Mention[]
  entry?: AgentEntry
  /** Added by the stream client: the service keeps the frames, so that a broken stream can go on. */
  resumableStream?: true
}
