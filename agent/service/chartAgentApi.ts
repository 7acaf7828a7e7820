// Every call to the agent's service. Each belongs to the signed-in account, and rejects with an `HttpError`.
import type { ScreenAnswer, ScreenCatalog } from '#packages/core/screen/ScreenAnswer.ts'
import type { ScreenMarket, ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import type {
  AgentProject,
  ConversationFilter,
  ConversationSummary,
  Page,
  TurnFeedback,
} from '#packages/core/agent/conversations.ts'
import type { AgentCapabilities, AgentPreferences } from '#packages/core/agent/AgentCapabilities.ts'
import type { AgentStreamEvent } from '#packages/core/agent/AgentStreamEvent.ts'
import type { AgentConversation, Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import type { VoiceHints, VoiceTranscription } from '#packages/core/agent/voice.ts'
import { apiRequest, type ApiRequestOptions } from '#services/http/apiRequest.ts'
import { normalizeAgentTurn } from './normalizeAgentTurn.ts'
import { streamAgentTurn, type StreamOptions } from './streamAgentTurn.ts'

/**
 * Of the calls that go through `write`, only the voice upload sets a time limit of its own; the
 * others leave `timeoutMs` unset.
 */
const VOICE_TIMEOUT_MS = 60_000

/** Absent fields stay as they are at the service. */
type ConversationChange = Partial<Pick<AgentConversation, 'title' | 'projectId'>>
/**
 * Both deleting and restoring a project answer with this: the project and how many conversations
 * the change touched.
 */
type ProjectChange = { project: AgentProject; affectedConversationCount: number }

/**
 * The whole object is sent as the body of the request, so a field that is added here also goes to
 * the service.
 */
export interface ScreenRequest extends ScreenSpec {
  offset?: number
  limit?: number
  /** YYYY-MM-DD; the newest day without it. */
  tradeDate?: string
}

/**
 * Every method that yields a whole turn runs it through `normalizeAgentTurn` before the caller
 * sees it. `getTurn`, `stopTurnByKey` and `conversation` do so here, `writeTurn` does it for
 * cancelling and for the actions, and the stream does it while it parses its "completed" frame. A
 * new method that returns turns has to do the same, or lists with faults reach the page.
 */
export const chartAgentApi = {
  capability: (signal?: AbortSignal) => read<AgentCapabilities>('/capabilities', signal),
  preferences: (signal?: AbortSignal) => read<AgentPreferences>('/preferences', signal),
  // Taking the two fields out by name keeps anything else that the given object carries out of the
  // body.
  savePreferences: ({ modelId, thinking }: AgentPreferences, signal?: AbortSignal) =>
    write<AgentPreferences>('PUT', '/preferences', { body: { modelId, thinking }, signal }),

  // The signal comes before `onEvent` here, but after it in `streamAgentTurn`.
  createTurn: (
    request: TurnRequest,
    signal: AbortSignal | undefined,
    onEvent: (event: AgentStreamEvent) => void,
    options?: StreamOptions,
  ) => streamAgentTurn(request, onEvent, signal, options),
  getTurn: (turnId: string, signal?: AbortSignal) => read<Turn>(turnPath(turnId), signal).then(normalizeAgentTurn),
  /** Ends the turn of a request that may not have reached the service yet. */
  stopTurnByKey: async (idempotencyKey: string, signal?: AbortSignal) => {
    const stopped = await write<{ started: boolean; turn?: Turn }>('POST', '/turns/stop', {
      body: { idempotencyKey },
      signal,
    })
    // An answer without a turn goes back as it came. Otherwise a copy keeps its other fields, such
    // as `started`, and only the turn is replaced.
    return stopped.turn ? { ...stopped, turn: normalizeAgentTurn(stopped.turn) } : stopped
  },
  cancelTurn: (turnId: string, signal?: AbortSignal, body?: { reason: string; actionId: string }) =>
    writeTurn(`${turnPath(turnId)}/cancel`, body, signal),
  actionReceipt: (turnId: string, receipt: object, signal?: AbortSignal) =>
    writeTurn(`${turnPath(turnId)}/actions/receipt`, receipt, signal),
  executeServerAction: (turnId: string, body: object, signal?: AbortSignal) =>
    writeTurn(`${turnPath(turnId)}/actions/execute`, body, signal),
  undoServerAction: (turnId: string, body: object, signal?: AbortSignal) =>
    writeTurn(`${turnPath(turnId)}/actions/undo`, body, signal),
  feedback: (turnId: string, feedback: TurnFeedback) =>
    write<{ feedback?: TurnFeedback }>('POST', `${turnPath(turnId)}/feedback`, { body: feedback }),

  // At most one filter is sent, chosen by `firstOf`. With the project "p1" and the cursor "c2" the
  // path ends in `?projectId=p1&cursor=c2`.
  conversations: (cursor?: string, signal?: AbortSignal, filter: ConversationFilter = {}) =>
    read<Page<ConversationSummary>>(`/conversations${queryOf(firstOf(filter), cursor)}`, signal),
  conversation: async (id: string, signal?: AbortSignal): Promise<AgentConversation> => {
    const conversation = await read<AgentConversation>(conversationPath(id), signal)
    // `map` also passes the index, which `normalizeAgentTurn` ignores because it takes one
    // parameter. If it ever gets an optional second one, this call must be wrapped.
    return { ...conversation, turns: conversation.turns.map(normalizeAgentTurn) }
  },
  // Renaming sends only the title and moving only the project, so neither overwrites what the
  // other has set.
  renameConversation: (id: string, title: string, signal?: AbortSignal) =>
    write<ConversationChange>('PATCH', conversationPath(id), { body: { title }, signal }),
  /** Null takes the conversation out of its project. */
  moveConversation: (id: string, projectId: string | null, signal?: AbortSignal) =>
    write<ConversationChange>('PATCH', conversationPath(id), { body: { projectId }, signal }),
  // The answer may be empty, so the caller can't count on getting a conversation back.
  deleteConversation: (id: string, signal?: AbortSignal) =>
    write<ConversationChange | undefined>('DELETE', conversationPath(id), { signal }),
  restoreConversation: (id: string, signal?: AbortSignal) =>
    write<ConversationChange>('POST', `${conversationPath(id)}/restore`, { signal }),

  // Pages work by cursor as with the conversations, but there is no filter. The count of
  // conversations outside any project comes along with the page.
  projects: (cursor?: string, signal?: AbortSignal) =>
    read<Page<AgentProject> & { unassignedConversationCount: number }>(
      `/projects${queryOf(undefined, cursor)}`,
      signal,
    ),
  createProject: (title: string, signal?: AbortSignal) =>
    write<{ project: AgentProject }>('POST', '/projects', { body: { title }, signal }),
  renameProject: (id: string, title: string, signal?: AbortSignal) =>
    write<{ project: AgentProject }>('PATCH', projectPath(id), { body: { title }, signal }),
  deleteProject: (id: string, signal?: AbortSignal) => write<ProjectChange>('DELETE', projectPath(id), { signal }),
  restoreProject: (id: string, signal?: AbortSignal) =>
    write<ProjectChange>('POST', `${projectPath(id)}/restore`, { signal }),

  /** Where an uploaded picture can be read. */
  imageAccess: (objectKey: string, signal?: AbortSignal) =>
    read<{ url: string }>(`/images/access?objectKey=${encodeURIComponent(objectKey)}`, signal),
  runScreen: (request: ScreenRequest, signal?: AbortSignal) =>
    write<ScreenAnswer>('POST', '/screen:run', { body: request, signal }),
  screenCatalog: (signal?: AbortSignal, market?: ScreenMarket) =>
    read<ScreenCatalog>(`/screen/catalog${market ? `?market=${market}` : ''}`, signal),
  // The fields of a form hold text or files, so the hints travel as JSON and `polish` as "true" or
  // "false". Polishing is on unless the caller turns it off.
  transcribeVoice: (audio: Blob, hints: VoiceHints, signal?: AbortSignal, { polish = true } = {}) => {
    const body = new FormData()
    // A blob has no name of its own, so the third argument gives the uploaded file one.
    body.set('audio', audio, 'voice.wav')
    body.set('hints', JSON.stringify(hints))
    body.set('polish', String(polish))
    return write<VoiceTranscription>('POST', '/voice:transcribe', { body, signal, timeoutMs: VOICE_TIMEOUT_MS })
  },
}

/**
 * `Answer` is what the calling method claims; nothing here checks the shape of what arrives.
 */
function read<Answer>(path: string, signal?: AbortSignal): Promise<Answer> {
  return apiRequest<Answer>(CHART_AGENT_ROOT + path, { signal })
}

/**
 * The options are spread last, so a `method` among them would win over the first argument. The
 * callers here pass none.
 */
function write<Answer>(method: ApiRequestOptions['method'], path: string, options: ApiRequestOptions): Promise<Answer> {
  return apiRequest<Answer>(CHART_AGENT_ROOT + path, { method, ...options })
}

/**
 * For the calls that answer with the changed turn itself, not with an object around it.
 */
function writeTurn(path: string, body: object | undefined, signal: AbortSignal | undefined): Promise<Turn> {
  return write<Turn>('POST', path, { body, signal }).then(normalizeAgentTurn)
}

/**
 * Ids are encoded so that each stays one segment of the path: "a/b" becomes `/turns/a%2Fb`.
 */
const turnPath = (id: string) => `/turns/${encodeURIComponent(id)}`
const conversationPath = (id: string) => `/conversations/${encodeURIComponent(id)}`
const projectPath = (id: string) => `/projects/${encodeURIComponent(id)}`

/**
 * The order decides when several fields are set: a project "p1" together with `deleted` gives only
 * `projectId=p1`. Project and entry key are compared with undefined, so an empty text still counts
 * as a filter, while a false flag falls through to the next line.
 */
function firstOf({ projectId, unassigned, entryKey, deleted }: ConversationFilter): string | undefined {
  if (projectId !== undefined) return `projectId=${encodeURIComponent(projectId)}`
  if (unassigned) return 'unassigned=true'
  if (entryKey !== undefined) return `entryKey=${encodeURIComponent(entryKey)}`
  return deleted ? 'deleted=true' : undefined
}

/**
 * The filter must arrive encoded, whereas the cursor is encoded here. Missing and empty parts drop
 * out, so the result is either empty or starts with "?": no filter and the cursor "a b" give
 * `?cursor=a%20b`.
 */
function queryOf(filter: string | undefined, cursor: string | undefined): string {
  const parts = [filter, cursor && `cursor=${encodeURIComponent(cursor)}`].filter(Boolean)
  return parts.length > 0 ? `?${parts.join('&')}` : ''
}
