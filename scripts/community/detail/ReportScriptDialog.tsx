/*
 * Connects the general report dialog to the community: it supplies the translated texts and sends
 * the chosen reason to the store. A toast follows the request, and the dialog closes after a
 * success alone, so a failed report can be sent again.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { toastFlow } from '#app/kit/toast/commonToasts.ts'
import { ReportDialog } from '#features/support/ReportDialog.tsx'
import type { ReportReason } from '#packages/core/wire/community.ts'
import { useCommunityStore } from '#scripts/community/CommunityStore.ts'

interface ReportScriptDialogProps {
  scriptId: string
  scriptTitle: string
  onClose: () => void
}

export function ReportScriptDialog({ scriptId, scriptTitle, onClose }: ReportScriptDialogProps) {
  const { t } = useI18n()
  const { run, isRunning } = useAction()
  // Each reason needs two texts under this prefix: for "copied" they are reasons.copied and
  // reasons.copiedDesc.
  const text = (name: string) => t(`accountUi.community.report.${name}`)
  async function send(reason: ReportReason, description: string | undefined): Promise<void> {
    // The store answers whether the report was sent. failWhen turns a falsy answer into the
    // failure text, and null lets the flow count as a success.
    const isReported = await toastFlow(useCommunityStore.getState().reportScript(scriptId, reason, description), {
      loading: text('submitting'),
      failWhen: (isSent) => (isSent ? null : text('failedDetail')),
    })
    if (isReported) onClose()
  }
  return (
    <ReportDialog
      title={text('title')}
      subject={scriptTitle}
      reasonsLabel={text('reasonLabel')}
      reasonOf={(reason) => ({ label: text(`reasons.${reason}`), hint: text(`reasons.${reason}Desc`) })}
      description={{ label: text('descLabel'), 'aria-label': text('descAria'), placeholder: text('descPlaceholder') }}
      cancelLabel={text('cancel')}
      sendLabel={text(isRunning ? 'submittingShort' : 'submit')}
      isSending={isRunning}
      onSend={(reason, description) => run(() => send(reason, description))}
      onClose={onClose}
    />
  )
}
