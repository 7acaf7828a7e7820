import { Circle, CircleDot } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Dialog } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogBody, DialogCloseButton, DialogFooter, DialogHeader, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { toastFlow } from '#app/kit/toast/commonToasts.ts'
import { COMMUNITY_LIMITS, REPORT_REASONS, type ReportReason } from '#packages/core/wire/community.ts'
import { useCommunityStore } from '#scripts/community/CommunityStore.ts'

interface ReportScriptDialogProps {
  scriptId: string
  scriptTitle: string
  onClose: () => void
}

export function ReportScriptDialog({ scriptId, scriptTitle, onClose }: ReportScriptDialogProps) {
  const { t } = useI18n()
  const [reason, setReason] = useState<ReportReason>()
  const [description, setDescription] = useState('')
  const { run, isRunning } = useAction()

  async function submit(chosen: ReportReason): Promise<void> {
    const sent = useCommunityStore.getState().reportScript(scriptId, chosen, description.trim() || undefined)
    const isReported = await toastFlow(sent, {
      loading: t('accountUi.community.report.submitting'),
      failWhen: (isSent) => (isSent ? null : t('accountUi.community.report.failedDetail')),
    })
    if (isReported) onClose()
  }

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent size="sm">
        <DialogHeader>
          <DialogTitle>{t('accountUi.community.report.title')}</DialogTitle>
          <DialogCloseButton />
        </DialogHeader>
        <DialogBody className="community-section">
          <span className="community-text">{scriptTitle}</span>
          <div role="group" className="report-reasons" aria-label={t('accountUi.community.report.reasonLabel')}>
            {REPORT_REASONS.map((key) => (
              <button key={key} type="button" aria-pressed={key === reason} onClick={() => setReason(key)}>
                <Icon icon={key === reason ? CircleDot : Circle} />
                {t(`accountUi.community.report.reasons.${key}`)}
                <span>{t(`accountUi.community.report.reasons.${key}Desc`)}</span>
              </button>
            ))}
          </div>
          <Textarea
            fullWidth
            rows={3}
            maxLength={COMMUNITY_LIMITS.reportLength}
            label={t('accountUi.community.report.descLabel')}
            aria-label={t('accountUi.community.report.descAria')}
            placeholder={t('accountUi.community.report.descPlaceholder')}
            value={description}
            onChange={(event) => setDescription(event.target.value)}
          />
        </DialogBody>
        <DialogFooter>
          <Button variant="secondary" onClick={onClose}>
            {t('accountUi.community.report.cancel')}
          </Button>
          <Button
            variant="danger"
            disabled={!reason}
            loading={isRunning}
            onClick={() => reason && run(() => submit(reason))}
          >
            {t(isRunning ? 'accountUi.community.report.submittingShort' : 'accountUi.community.report.submit')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
