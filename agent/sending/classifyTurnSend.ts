import { hasFeature } from '#agent/service/agentPolicy.ts'
import type { AgentCapabilities } from '#packages/core/agent/AgentCapabilities.ts'
import type { Mention, TurnMode, TurnOrigin } from '#packages/core/agent/TurnRequest.ts'
import type { ComposerAdditions, TurnSendRequest } from './TurnSendRequest.ts'

/** What a question is, by what the user has pressed. Only "composed" ones are made of what the composer holds. */
export type SendKind =
  | 'recovery'
  | 'one_click'
  /** A structure analysis of a named instrument, asked as an ordinary question for a service that has no such analysis. */
  | 'target_ask'
  | 'direct'
  | 'card'
  | 'checkup'
  | 'follow_up'
  | 'composed'

export interface ClassifiedSend {
  kind: SendKind
  turnMode: TurnMode
  /** The service accepts questions about the objects of other screens. */
  isEntryRoutingOn: boolean
  /** The instrument of a structure analysis, when that isn't the chart's. */
  target?: Mention
}

export function classifyTurnSend(
  request: TurnSendRequest,
  composerMode: TurnMode,
  policy: AgentCapabilities | undefined,
): ClassifiedSend {
  const isEntryRoutingOn = !request.recovery && hasFeature(policy, 'entries')
  const target = !request.recovery && request.oneClick ? request.oneClickEntry?.target : undefined
  const kind = kindOf(request, target !== undefined && !isEntryRoutingOn)
  return { kind, turnMode: turnModeOf(kind, request, composerMode), isEntryRoutingOn, ...(target && { target }) }
}

/** These are sent about the chart as it is, without anything from the composer. */
export function isPresetKind(kind: SendKind): boolean {
  return kind === 'one_click' || kind === 'target_ask' || kind === 'card' || kind === 'checkup'
}

/** Says whose words a question is made of. */
export function originOf(
  kind: SendKind,
  question: string,
  { prefill }: ComposerAdditions,
  { followUpSource, research }: TurnSendRequest,
): TurnOrigin {
  if (research) return 'research'
  switch (kind) {
    case 'one_click':
    case 'target_ask':
      return 'one_click'
    case 'follow_up':
      return followUpSource?.origin ?? 'follow_up'
    case 'direct':
    case 'card':
    case 'checkup':
      return kind
    case 'recovery':
    case 'composed':
      if (!prefill) return 'typed'
      return prefill.prompt.trim() === question.trim() ? 'prefill' : 'edited_prefill'
  }
}

function kindOf(request: TurnSendRequest, isTargetAsk: boolean): SendKind {
  if (request.recovery) return 'recovery'
  if (request.oneClick) return isTargetAsk ? 'target_ask' : 'one_click'
  if (request.direct) return 'direct'
  if (request.card) return 'card'
  if (request.checkup) return 'checkup'
  return request.followUp === undefined ? 'composed' : 'follow_up'
}

function turnModeOf(kind: SendKind, request: TurnSendRequest, composerMode: TurnMode): TurnMode {
  if (request.recovery) return request.recovery.mode
  if (request.direct) return request.direct.mode
  if (kind === 'composed') return composerMode
  const { origin, mode } = request.followUpSource ?? {}
  return (kind === 'follow_up' && origin === 'pine_fix' && mode) || 'auto'
}
