import type { AskEntry } from '#agent/asking/entry/AskAiOptions.ts'
import type { AgentCapabilities, AgentModel, InputLimits } from '#packages/core/agent/AgentCapabilities.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type {
  Attachment,
  DirectAction,
  Mention,
  PineFix,
  StructureChoice,
  TurnMode,
  TurnOrigin,
  TurnRequest,
} from '#packages/core/agent/TurnRequest.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'
import type { AskedCharts } from './AskedCharts.ts'

/** What is to be sent. Without any field, it is what the composer holds. At most one of the first seven is meant. */
export interface TurnSendRequest {
  /** A saved request, which is sent again as it was. */
  recovery?: TurnRequest
  /** Runs an answer's script, or draws its key levels. */
  direct?: { mode: 'pine_run' | 'mark_key_levels'; source: Turn; signal?: AbortSignal }
  /** The question that was chosen below an answer, and where it came from. */
  followUp?: string
  /** The structure analysis of the chart, over the chosen timeframes. */
  oneClick?: boolean | StructureChoice
  /** The button of a card. */
  card?: { label: string; action: DirectAction; source: Turn }
  /** The watchlist, or one group of it. */
  checkup?: true | { id: string; name: string }
  /** Makes the follow-up bring the results of these analyses. */
  research?: { source: Turn; tools: string[] }

  followUpSource?: { origin: TurnOrigin; mode?: TurnMode; pineFix?: PineFix }
  /** For a structure analysis that another screen has asked for. */
  oneClickEntry?: { target?: Mention; entry?: AskEntry }
}

/** What goes with the question in the composer. */
export interface ComposerAdditions {
  mode: TurnMode
  attachments: Attachment[]
  mentions: Mention[]
  /** The object of another screen that the question is about. */
  entry?: AskEntry
  /** The question that another screen has put into the composer. The user may have changed it since. */
  prefill?: { prompt: string; targetSymbol?: StockInfo; chartIndex?: number }
  /** The turn whose script is to be refined. */
  refineDraftId?: string
  /** The conditions of the stocks that the question is about. */
  screenSpec?: ScreenSpec
  /** The parts of a request that the user has switched off, such as "entry" or "research". */
  off: ReadonlySet<string>
}

export const NO_ADDITIONS: ComposerAdditions = {
  mode: 'auto',
  attachments: [],
  mentions: [],
  off: new Set(),
}

/** Everything that decides whether and how a question is sent, as it is at that moment. */
export interface TurnSendState {
  question: string
  additions: ComposerAdditions
  /** Pictures of the question are still uploading, or could not be. */
  hasUploads: boolean
  charts: AskedCharts

  policy: AgentCapabilities | undefined
  policyReady: boolean
  inputLimits: InputLimits
  /** The service no longer accepts this version of the page. */
  outdated: boolean

  conversationId: string | null
  projectId?: string
  /** The conversation has a question whose outcome is unknown. */
  unresolvedHere: boolean
  /** An action is changing the workspace right now. */
  isMutationBusy?: boolean
  /** The service has just refused the results of the page's own analyses. */
  skipClientResearch: boolean
  model?: AgentModel
  thinking: 'on' | 'off'
  /** The timeframes that the user has chosen for structure analyses of an instrument. */
  structureChoiceFor?: (instrumentId: string | undefined) => StructureChoice | undefined
}

export type TurnSendPlan = TurnRefusal | TurnSend

export interface TurnRefusal {
  kind: 'refused'
  /** The reason in the interface language. Absent when the user sees it anyway. */
  error?: () => string
  /** The user has to accept the service's documents first. */
  consent?: true
  /** The question was prepared for another instrument than the chart's. */
  chartChanged?: { targetSymbol: StockInfo; chartIndex?: number }
}

export interface TurnSend {
  kind: 'send'
  input: TurnRequest
  isOneClick: boolean
  /** The question was taken from the composer, and returns there when it isn't answered. */
  composerTurn: boolean
  /** The results of the page's analyses were left out, since the service had refused the last ones. */
  omitRejectedSnapshot: boolean
}
