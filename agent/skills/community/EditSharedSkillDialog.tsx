/*
 * Edits a skill the user has shared, and keeps the user's own copy in step. The fields start from
 * the shared skill, and the submit button opens only for a valid and real change. On submit the
 * service is updated first; its answer then goes into the linked copy in the skills store and to
 * the caller, and the dialog closes.
 */
import { useState } from 'react'
import { SkillBodyFields } from '#agent/skills/editor/SkillEditorDialog.tsx'
import { useSkillBody } from '#agent/skills/editor/useSkillBody.ts'
import { useSkillsStore } from '#agent/skills/SkillsStore.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { SKILL_LIMITS, type CommunitySkill } from '#packages/core/wire/communitySkills.ts'
import { communitySkills } from './communitySkills.ts'
import { cutSummary } from './shareSkillChange.ts'

interface EditSharedSkillDialogProps {
  skill: CommunitySkill
  onClose: () => void
  /**
   * Gets the skill as the service returned it, before onClose is called.
   */
  onChanged: (skill: CommunitySkill) => void
}

/** Changes a shared skill. One that votes have taken off the lists returns with a changed text. */
export function EditSharedSkillDialog({ skill, onClose, onChanged }: EditSharedSkillDialogProps) {
  const { t } = useI18n()
  const body = useSkillBody(skill.text)
  const [name, setName] = useState(skill.name)
  const [summary, setSummary] = useState(skill.summary)
  const { run, isRunning, error } = useAction()
  const isDelisted = skill.status === 'downvoted'
  const text = body.text.trim()
  // Counts code points, as the skills store does, so a text accepted here also fits there.
  const isTooLong = Array.from(text).length > SKILL_LIMITS.text
  // Compared after trimming, so added spaces at the ends are no change.
  const isOtherName = name.trim() !== skill.name || summary.trim() !== skill.summary
  // A listed skill can be sent with just a new name or summary. For one voted down only a
  // different text counts: renaming it alone leaves the button disabled.
  const isChanged = text !== skill.text || (!isDelisted && isOtherName)

  async function submit(): Promise<void> {
    const fields = { name: name.trim(), summary: cutSummary(summary), text }
    // If this rejects, nothing below runs: the user's copy stays as it was and the dialog remains
    // open with what was typed.
    const changed = await communitySkills.update(skill.id, isDelisted ? { ...fields, relist: true } : fields)
    // Read after the wait, so a copy edited or removed in the meantime is seen as it is now.
    const { skills, save } = useSkillsStore.getState()
    const own = skills.find(({ sharedId }) => sharedId === skill.id)
    // Takes the name and text from the service's answer and not from the fields. The spread
    // carries the copy's id, so it is replaced in place; a user without a linked copy gets none.
    if (own) save({ ...own, name: changed.name, text: changed.text })
    onChanged(changed)
    onClose()
  }
  return (
    <TitledDialog
      open
      onOpenChange={onClose}
      title={t(`agentCards.skillCommunity.mine.${isDelisted ? 'relistTitle' : 'editTitle'}`)}
      description={isDelisted && t('agentCards.skillCommunity.mine.relistHint')}
    >
      <DialogBody className="skill-editor">
        <Input
          fullWidth
          label={t('agentCards.skills.name')}
          maxLength={SKILL_LIMITS.name}
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
        <Input
          fullWidth
          label={t('agentCards.skillCommunity.mine.summary')}
          maxLength={SKILL_LIMITS.summary}
          value={summary}
          onChange={(event) => setSummary(event.target.value)}
        />
        <SkillBodyFields body={body} />
        {(isTooLong || error) && (
          <p role="alert" className="skill-editor__error">
            {isTooLong ? t('agentCards.skills.textTooLong', { max: SKILL_LIMITS.text }) : error}
          </p>
        )}
      </DialogBody>
      <DialogFooter>
        <Button variant="secondary" onClick={onClose}>
          {t('agentCards.skills.cancel')}
        </Button>
        <Button
          variant="primary"
          loading={isRunning}
          disabled={!name.trim() || !text || isTooLong || !isChanged}
          onClick={() => run(submit)}
        >
          {t(`agentCards.skillCommunity.mine.${isDelisted ? 'relistSubmit' : 'submit'}`)}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}
