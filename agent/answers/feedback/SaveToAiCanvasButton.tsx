/*
 * Offers to turn an answer that is complete, or waits for an action, into a canvas draft. A click
 * asks reviewCanvasApi for the draft, then loads the canvas code and hands the draft over, as long
 * as the account is still the same. An answer that can't be saved ends in one warning with
 * reasons, whether an empty draft or an error code says so. On a phone the click only shows a
 * notice.
 */
import { Workflow } from 'lucide-react'
import { announceToAgent } from '#agent/answers/evidence/ChartAgentAnnouncer.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import {
  isReviewWorkflowDisabledError,
  supportsAiReviewMode,
  useAiCanvasAvailable,
  useReviewModeStore,
} from '#features/review/canvas/reviewMode.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { isFilledText } from '#packages/core/records/guards.ts'
import { captureAccountScope, isAccountScopeCurrent } from '#services/auth/accountScope.ts'
import { parseReviewApiError, saveAsWorkflowErrorKey } from '#state/review/model/reviewErrors.ts'

const SAVABLE: readonly Turn['status'][] = ['completed', 'pending_action']
/**
 * Further reasons are left out of the warning.
 */
const REASONS_TOLD = 2

/** Makes a canvas of an answer, which then can be asked again every evening. */
export function SaveToAiCanvasButton({ turn, enabled = true }: { turn: Turn; enabled?: boolean }) {
  const { t } = useI18n()
  const isPhone = usePhoneLayout()
  const { run, isRunning } = useAction()
  const isOffered = enabled && supportsAiReviewMode('CN') && SAVABLE.includes(turn.status)
  const isAvailable = useAiCanvasAvailable(isOffered)
  // Comes after the hooks, which have to run in the same order on each render. Only a definite
  // false hides the button, so it stays while availability is still undefined.
  if (!isOffered || isAvailable === false) return null

  // The entries come from a reply or from error details, so their shape is checked: those without
  // a filled `text` are skipped. If none is left, the description is an empty string and isn't
  // passed at all.
  function refuse(unable: readonly unknown[]): void {
    const reasons = unable.map((item) => fieldsOf(item)['text']).filter(isFilledText)
    const description = reasons.slice(0, REASONS_TOLD).join(t('aiCanvasHome.saveAs.listSep'))
    notify.warning(t('aiCanvasHome.saveAs.unsavable'), { ...(description && { description }) })
  }
  async function save(): Promise<void> {
    announceToAgent(t('aiCanvasHome.saveAs.pending'))
    // Taken before the first await. Captured later, it could already be the account of the next
    // user, and the check below would prove nothing.
    const account = captureAccountScope()
    try {
      const { unable, ...draft } = await reviewCanvasApi.fromAgentTurn(turn.id)
      // A draft without blocks counts as unsavable, though the request itself succeeded. Leaving
      // here also spares loading the canvas code.
      if (draft.blocks.length === 0) return refuse(unable)
      const { openCanvasDraft } = await importWithRecovery(() => import('#features/review/canvas/canvasHandOver.ts'))
      // What one user has asked must not become a canvas of the next one.
      if (account && isAccountScopeCurrent(account)) openCanvasDraft(turn.id, draft)
    } catch (failure) {
      // Records in the shared store that the feature is off. It doesn't end the handling: the user
      // still gets a warning below.
      if (isReviewWorkflowDisabledError(failure)) useReviewModeStore.getState().markAiUnavailable()
      const { code, details } = parseReviewApiError(failure)
      // This code carries its reasons in the details, so it is told like an empty draft. Other
      // codes are translated to a text of their own.
      if (code === 'CHART_AGENT_BLOCK_UNSAVABLE') refuse(listOf(details?.['unable']))
      else notify.warning(t(saveAsWorkflowErrorKey(code)))
    }
  }
  const label = t('aiCanvasHome.saveAs.button')
  return (
    <Tooltip content={label}>
      <IconButton
        size="sm"
        icon={<Icon icon={Workflow} size="sm" />}
        aria-label={label}
        aria-busy={isRunning}
        disabled={isRunning}
        onClick={() => (isPhone ? notify.info(t('aiCanvasHome.saveAs.mobile'), { priority: 'important' }) : run(save))}
      />
    </Tooltip>
  )
}
