import { showTurn } from '#agent/answers/evidence/evidenceAnchors.ts'
import { isTurnUsableUnderReplay } from '#agent/asking/charts/agentChartState.ts'
import { clearNotice } from '#agent/models/agentPreferences.ts'
import type { ComposerVoice } from '#agent/voice/useComposerVoice.ts'
import type { AgentPolicy } from '#agent/service/agentPolicy.ts'
import { errorRemedy, type ErrorRemedy } from '#agent/service/errorRemedy.ts'
import { t } from '#app/i18n/i18n.ts'
import { turnActions, turnNeedsConfirmation } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { PanelError, PanelState } from './PanelState.ts'
import type { TurnController } from './TurnController.ts'

export interface StatusLine {
  key: string
  tone: 'error' | 'info' | 'warning' | 'loading'
  text: string
  detail?: string
  actions?: ErrorRemedy[]
}

interface StatusInput {
  controller: TurnController
  panel: PanelState
  policy: AgentPolicy
  isSignedIn: boolean
  /** The user is choosing bars for the question, or has chosen some that can't be used. */
  selection: { selecting: boolean; error: string }
  refreshPolicy: () => void
  /** What has become of the last choice of a model. */
  modelNotice: string
  voice: Pick<ComposerVoice, 'state' | 'error' | 'clearError' | 'cancel'>
  /** What went wrong with a picture, and why those of the question can't be sent. */
  images: { error: string; refusal: string | undefined }
}

type Line = Omit<StatusLine, 'key'>

/** The lines above the composer, in their order. Each shows while its row returns one. */
const STATUS_LINES: Record<string, (input: StatusInput) => Line | false> = {
  policy_error: ({ isSignedIn, policy, refreshPolicy }) =>
    isSignedIn &&
    policy.policyState === 'error' && {
      tone: 'error',
      text: t('chartAgent.composer.unavailable'),
      actions: [{ label: t('agentCards.error.action.retry'), onClick: refreshPolicy }],
    },
  not_open: ({ isSignedIn, policy }) =>
    isSignedIn && policy.policy?.enabled === false && { tone: 'info', text: t('chartAgent.composer.notOpen') },
  error: ({ controller, panel: { error, isContextToReview, isUnresolvedHere, recovery, conversation } }) =>
    error !== null && {
      tone: 'error',
      text: error.text(),
      ...(isContextToReview && { detail: t('chartAgent.composer.reviewContext') }),
      // While the answer is looked for, the question itself offers the ways on.
      actions: errorActions(error, controller, {
        offersRetry: !isUnresolvedHere || recovery.phase === 'idle',
        projectId: conversation.projectId,
      }),
    },
  voice_error: ({ voice: { error, clearError } }) =>
    error !== '' && {
      tone: 'error',
      text: error,
      actions: [{ label: t('chartAgent.panel.dismiss'), onClick: clearError }],
    },
  voice_processing: ({ voice: { state, cancel } }) =>
    state === 'processing' && {
      tone: 'loading',
      text: t('chartAgentVoice.status.processing'),
      actions: [{ label: t('chartAgentVoice.status.cancelProcessing'), onClick: cancel }],
    },
  metadata: ({ controller, panel: { conversationNotice, failedConversationId } }) =>
    conversationNotice !== '' && {
      tone: 'error',
      text: t(conversationNotice),
      ...(failedConversationId !== null && {
        actions: [
          {
            label: t('agentCards.error.action.retry'),
            onClick: () => void controller.loadConversation(failedConversationId),
          },
        ],
      }),
    },
  draft_storage: ({ controller, panel: { draftWarning } }) =>
    draftWarning !== null && {
      tone: 'info',
      text: t(`chartAgent.composer.${draftWarning === 'lost' ? 'draftsLost' : 'draftsUnsaved'}`),
      // The other one goes when the drafts can be kept again.
      ...(draftWarning === 'lost' && {
        actions: [{ label: t('chartAgent.panel.dismiss'), onClick: () => controller.dismissDraftWarning() }],
      }),
    },
  model: ({ modelNotice }) =>
    modelNotice !== '' && {
      tone: 'info',
      text: modelNotice,
      actions: [{ label: t('chartAgent.panel.dismiss'), onClick: clearNotice }],
    },
  pending_confirmations: ({ panel: { conversation } }) => {
    // The card of the last answer stands right above.
    const waiting = conversation.turns
      .slice(0, -1)
      .filter((turn) => canBeConfirmed(turn) && isTurnUsableUnderReplay(turn.context))
    return (
      waiting.length > 0 && {
        tone: 'info',
        text: t('agentCards.pending.count', { count: waiting.length }),
        actions: [{ label: t('agentCards.pending.view'), onClick: () => showTurn(waiting.at(-1)!.id) }],
      }
    )
  },
  selecting: ({ selection }) => selection.selecting && { tone: 'info', text: t('chartAgent.composer.selecting') },
  selection_error: ({ selection }) => selection.error !== '' && { tone: 'warning', text: selection.error },
  images_error: ({ images: { error } }) => error !== '' && { tone: 'warning', text: error },
  images_unsupported: ({ panel: { error }, images: { refusal } }) =>
    refusal !== undefined && error?.text() !== refusal && { tone: 'warning', text: refusal },
  review_context: ({ panel: { error, isContextToReview } }) =>
    isContextToReview && error === null && { tone: 'info', text: t('chartAgent.composer.reviewContext') },
  stopped_before_start: ({ controller, panel: { isStoppedBeforeStart, isPending } }) =>
    isStoppedBeforeStart &&
    !isPending && {
      tone: 'info',
      text: t('chartAgent.stop.beforeStart'),
      actions: [{ label: t('chartAgent.panel.dismiss'), onClick: () => controller.dismissStoppedBeforeStart() }],
    },
  connecting: ({ isSignedIn, policy }) =>
    isSignedIn && policy.policyState === 'loading' && { tone: 'loading', text: t('chartAgent.composer.connecting') },
}

export function composerStatusLines(input: StatusInput): StatusLine[] {
  return Object.entries(STATUS_LINES).flatMap(([key, lineOf]) => {
    const line = lineOf(input)
    return line ? { key, ...line } : []
  })
}

/** When the first of the changes that wait for a click can no longer be made. */
export function nextExpiryOf(turns: readonly Turn[]): string | undefined {
  const times = turns
    .filter(canBeConfirmed)
    .flatMap((turn) => turnActions(turn).flatMap(({ expiresAt }) => expiresAt ?? []))
  return times.toSorted()[0]
}

function canBeConfirmed(turn: Turn): boolean {
  const isInTime = turnActions(turn).every(({ expiresAt }) => !expiresAt || Date.parse(expiresAt) > Date.now())
  return turn.status === 'pending_action' && turnNeedsConfirmation(turn) && isInTime
}

/** What the user can do about an error: its own remedy, and the ways out for a question that has no answer. */
function errorActions(
  error: PanelError,
  controller: TurnController,
  { offersRetry, projectId }: { offersRetry: boolean; projectId: string | undefined },
): ErrorRemedy[] {
  const remedy = errorRemedy(error, { newChat: () => controller.newConversation(projectId) })
  return [...(remedy ? [remedy] : []), ...(offersRetry ? waysOn(error.retry, controller) : [])]
}

function waysOn(retry: PanelError['retry'], controller: TurnController): ErrorRemedy[] {
  const label = t('agentCards.error.action.retry')
  if (retry === 'resend') return [{ label, onClick: () => controller.submitTurn() }]
  if (retry !== 'replay') return []
  return [
    { label, onClick: () => controller.lookForAnswer() },
    // Without this, a question that doesn't get through would keep the composer locked.
    { label: t('chartAgent.panel.recoveryStop'), onClick: () => controller.stopWaiting() },
  ]
}
