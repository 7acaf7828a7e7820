/*
 * Renders one entry of the user's own shared skills, with a button that edits or relists it and
 * one that withdraws it. Withdrawing asks the user, then calls the service, and only afterwards
 * clears the link in the local skills store and the row in the list. Edits happen in a dialog
 * whose result is patched into the same list, so the row keeps no copy of the skill.
 */
import { useState } from 'react'
import { useSkillsStore } from '#agent/skills/SkillsStore.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { CommunitySkill } from '#packages/core/wire/communitySkills.ts'
import { communitySkills, isSkillGone } from './communitySkills.ts'
import { EditSharedSkillDialog } from './EditSharedSkillDialog.tsx'
import { blurbOf, countsOf, delistedFactsOf } from './skillFacts.ts'
import type { SkillList } from './useSkillList.ts'

/** A skill that the user has shared. */
export function OwnSkillRow({ skill, list }: { skill: CommunitySkill; list: SkillList }) {
  const { t } = useI18n()
  const [isEditing, setEditing] = useState(false)
  const { run, isRunning } = useAction()
  const { id, name, status, statusNote } = skill
  // Delisting changes the badge, swaps the counts for the delisting facts and turns the edit label
  // into a relist label. Both labels open the same dialog.
  const isDelisted = status === 'downvoted'

  async function withdraw(): Promise<void> {
    const isConfirmed = await confirmDialog({
      title: t('agentCards.skillCommunity.mine.withdrawTitle'),
      message: t('agentCards.skillCommunity.mine.withdrawMessage', { name }),
      confirmText: t('agentCards.skillCommunity.mine.withdrawOk'),
      cancelText: t('agentCards.skills.cancel'),
    })
    if (!isConfirmed) return
    try {
      await communitySkills.withdraw(id)
    } catch (error) {
      // A skill that is already gone counts as withdrawn, so the code goes on to the cleanup
      // below. Any other error is shown and ends here, which leaves link and row in place for
      // another try.
      if (!isSkillGone(error)) return void notify.error(messageOf(error))
    }
    // Must follow the request: unlinking first would lose the id of a shared copy that still
    // exists when the call fails.
    useSkillsStore.getState().unlinkShared(id)
    list.removeItem(id)
  }
  return (
    <li className="skill-row">
      <div className="skill-row__line">
        <div className="skill-row__texts">
          <span className="skill-row__title">
            <b>{name}</b>
            <Badge tone={isDelisted ? 'warning' : 'success'}>{t(`agentCards.skillCommunity.status.${status}`)}</Badge>
          </span>
          <span className="skill-row__blurb">{blurbOf(skill)}</span>
          <span>{isDelisted ? delistedFactsOf(skill) : countsOf(skill)}</span>
          {statusNote && <span>{t('agentCards.skillCommunity.mine.statusNote', { note: statusNote })}</span>}
        </div>
        <span className="skill-row__actions">
          <Button size="sm" variant="ghost" onClick={() => setEditing(true)}>
            {t(`agentCards.skillCommunity.mine.${isDelisted ? 'relist' : 'edit'}`)}
          </Button>
          <Button size="sm" variant="ghost" loading={isRunning} onClick={() => run(withdraw)}>
            {t('agentCards.skillCommunity.mine.withdraw')}
          </Button>
        </span>
      </div>
      {isEditing && (
        <EditSharedSkillDialog
          skill={skill}
          onClose={() => setEditing(false)}
          onChanged={(changed) => list.patchItem(id, changed)}
        />
      )}
    </li>
  )
}
