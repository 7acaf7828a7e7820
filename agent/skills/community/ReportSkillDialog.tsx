/*
 * Connects the general report dialog to the community of skills: it supplies the texts and sends
 * the chosen reason with an optional description. The request runs through `useAction`, whose
 * running flag and error go back into the dialog.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { ReportDialog } from '#features/support/ReportDialog.tsx'
import type { ReportReason } from '#packages/core/wire/community.ts'
import type { CommunitySkill } from '#packages/core/wire/communitySkills.ts'
import { communitySkills } from './communitySkills.ts'

interface ReportSkillDialogProps {
  skill: CommunitySkill
  onClose: () => void
  onReported: () => void
}

export function ReportSkillDialog({ skill, onClose, onReported }: ReportSkillDialogProps) {
  const { t } = useI18n()
  const { run, isRunning, error } = useAction()
  const text = (name: string) => t(`agentCards.skillCommunity.${name}`)
  async function send(reason: ReportReason, description: string | undefined): Promise<void> {
    // When this rejects, neither callback below runs, so the dialog is not closed from here and
    // the skill is not marked as reported. The error reaches the dialog through `useAction`.
    await communitySkills.report(skill.id, reason, description)
    onReported()
    onClose()
  }
  return (
    <ReportDialog
      title={text('reportTitle')}
      subject={skill.name}
      reasonsLabel={text('reportReasonLabel')}
      reasonOf={(reason) => ({ label: text(`reasons.${reason}`) })}
      description={{ label: text('reportDescription') }}
      cancelLabel={t('agentCards.skills.cancel')}
      sendLabel={text('reportSubmit')}
      isSending={isRunning}
      error={error}
      onSend={(reason, description) => run(() => send(reason, description))}
      onClose={onClose}
    />
  )
}
