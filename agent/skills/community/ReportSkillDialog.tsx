import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { COMMUNITY_LIMITS, REPORT_REASONS, type ReportReason } from '#packages/core/wire/community.ts'
import type { CommunitySkill } from '#packages/core/wire/communitySkills.ts'
import { communitySkills } from './communitySkills.ts'
import { ReasonChooser } from './ReasonChooser.tsx'

interface ReportSkillDialogProps {
  skill: CommunitySkill
  onClose: () => void
  onReported: () => void
}

export function ReportSkillDialog({ skill, onClose, onReported }: ReportSkillDialogProps) {
  const { t } = useI18n()
  const [reason, setReason] = useState<ReportReason>()
  const [description, setDescription] = useState('')
  const { run, isRunning, error } = useAction()
  async function submit(chosen: ReportReason): Promise<void> {
    await communitySkills.report(skill.id, chosen, description.trim() || undefined)
    onReported()
    onClose()
  }
  return (
    <TitledDialog open size="sm" onOpenChange={onClose} title={t('agentCards.skillCommunity.reportTitle')}>
      <DialogBody className="skill-editor">
        <b>{skill.name}</b>
        <ReasonChooser
          label={t('agentCards.skillCommunity.reportReasonLabel')}
          reasons={REPORT_REASONS}
          chosen={reason}
          onChoose={setReason}
        />
        <Textarea
          fullWidth
          rows={3}
          label={t('agentCards.skillCommunity.reportDescription')}
          maxLength={COMMUNITY_LIMITS.reportLength}
          value={description}
          onChange={(event) => setDescription(event.target.value)}
        />
        {error && (
          <p role="alert" className="skill-editor__error">
            {error}
          </p>
        )}
      </DialogBody>
      <DialogFooter>
        <Button variant="secondary" onClick={onClose}>
          {t('agentCards.skills.cancel')}
        </Button>
        <Button
          variant="danger"
          disabled={!reason}
          loading={isRunning}
          onClick={() => reason && run(() => submit(reason))}
        >
          {t('agentCards.skillCommunity.reportSubmit')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}
