/*
 * Writes the request for the service from what was pressed, the state at that moment and what has
 * been settled about the question. Each field is given a value only for the turns it belongs to;
 * otherwise it is undefined, and withoutUndefined drops it. Extras from the registry are added
 * last, since they are chosen by looking at the request written so far.
 */
import { getLocale } from '#app/i18n/i18n.ts'
import { collectRequestExtras } from '#agent/registry/chartAgentRegistry.ts'
import { TURN_PRESETS } from '#packages/core/agent/contract.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { ClientResearchSnapshot } from '#packages/core/agent/clientResearch.ts'
import type {
  AgentEntry,
  Attachment,
  Mention,
  PineFix,
  StructureChoice,
  TurnMode,
  TurnOrigin,
  TurnRequest,
} from '#packages/core/agent/TurnRequest.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'
import { env } from '#services/config/env.ts'
import type { SendKind } from './classifyTurnSend.ts'
import type { TurnSendRequest, TurnSendState } from './TurnSendRequest.ts'

/** Everything that has been decided about a question before its request is written. */
export interface SettledTurn {
  kind: SendKind
  mode: TurnMode
  prompt: string
  context: AgentChartContext | null
  origin: TurnOrigin
  attachments: Attachment[]
  mentions: Mention[]
  /**
   * Isn't sent itself; it is handed to the registered extras.
   */
  off: ReadonlySet<string>
  /** The question is answered by a structure analysis. */
  isStructure: boolean
  choice?: StructureChoice
  /** The instrument of the structure analysis, when that isn't the chart's. */
  target?: Mention
  entry?: AgentEntry
  pineFix?: PineFix
  refineDraftId?: string
  screenSpec?: ScreenSpec
  clientResearch?: ClientResearchSnapshot
  indicators?: TurnRequest['indicators']
}

export function buildTurnRequest(
  { direct, card, checkup }: TurnSendRequest,
  state: TurnSendState,
  settled: SettledTurn,
): TurnRequest {
  const { kind, mode, target, attachments, mentions, isStructure, off } = settled
  const { conversationId, projectId, policy, model } = state
  const isScript = mode === 'pine_indicator' || mode === 'pine_strategy'
  // A policy that hasn't been loaded counts as not enabled, and then origin, language, script fix
  // and model are left out.
  const isNative = policy?.enabled === true
  // Each call makes a new idempotency key, so sending the same question again needs the saved
  // request, not a second call. A project is named only while there is no conversation id.
  const request: TurnRequest = withoutUndefined({
    idempotencyKey: crypto.randomUUID(),
    mode,
    question: settled.prompt,
    context: settled.context,
    thinking: state.thinking,
    attachments: attachments.length > 0 ? attachments : undefined,
    conversationId: conversationId ?? undefined,
    projectId: conversationId ? undefined : projectId,
    refineDraftId: isScript ? settled.refineDraftId : undefined,
    preset: isStructure ? TURN_PRESETS.structure : checkup && TURN_PRESETS.checkup,
    checkupGroupId: typeof checkup === 'object' ? checkup.id : undefined,
    directAction: card?.action,
    structure: isStructure ? settled.choice : undefined,
    presetTarget: isStructure && target ? { instrumentId: target.id } : undefined,
    pineDraftTurnId: direct?.mode === 'pine_run' ? direct.source.id : undefined,
    pineRunTarget: direct?.mode === 'pine_run' ? 'editor' : undefined,
    sourceTurnId: direct?.mode === 'mark_key_levels' ? direct.source.id : undefined,
    clientVersion: env.APP_VERSION,
    indicators: settled.indicators,
    clientResearch: settled.clientResearch,
    origin: isNative ? settled.origin : undefined,
    responseLanguage: isNative ? getLocale() : undefined,
    pineFix: isNative ? settled.pineFix : undefined,
    modelId: isNative ? model?.id : undefined,
    mentions: mentions.length > 0 ? mentions : undefined,
    entry: settled.entry,
    screenSpec: settled.screenSpec,
  })
  // These kinds take no extras. A checkup, a follow-up and a direct run still do.
  const isClosed = isStructure || kind === 'card' || kind === 'target_ask'
  // Spread last, an extra replaces a field of the same name, such as a `screenSpec` that was
  // settled before.
  return isClosed ? request : { ...request, ...collectRequestExtras({ policy, request, off }) }
}
