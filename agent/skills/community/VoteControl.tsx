/*
 * Lets the viewer like or dislike a skill or take the vote back. A like is sent at once, while a
 * dislike first opens a popover that asks for a reason. Each vote passes through `send`, which
 * patches the list with predicted counts and then puts the service's answer, or on failure the
 * former values, in their place. The pressed buttons are derived from the skill in the list, so no
 * second copy of the vote has to be kept in step.
 */
import { ThumbsDown, ThumbsUp } from 'lucide-react'
import { useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import {
  DISLIKE_REASONS,
  type CommunitySkill,
  type DislikeReason,
  type SkillVote,
} from '#packages/core/wire/communitySkills.ts'
import { communitySkills } from './communitySkills.ts'
import { ReasonChooser } from './ReasonChooser.tsx'
import type { SkillList } from './useSkillList.ts'

/** Shows the vote at once, and takes it back when the service refuses it. */
export function VoteControl({ skill, list }: { skill: CommunitySkill; list: SkillList }) {
  const { t } = useI18n()
  const downRef = useRef<HTMLButtonElement>(null)
  const [isChoosing, setChoosing] = useState(false)
  // Outlives the popover: closing and opening it again shows the reason chosen before.
  const [reason, setReason] = useState<DislikeReason>()
  const { run, isRunning } = useAction()
  const { id, likes, dislikes, viewer } = skill
  // Votes must not overlap, because the counts and the rollback in `send` start from the values of
  // the render in which the button was pressed.
  const isDisabled = !viewer.canVote || isRunning
  const hint = viewer.canVote ? undefined : t('agentCards.skillCommunity.voteNeedsUse')

  const send = (vote: SkillVote, why?: DislikeReason) =>
    run(async () => {
      setChoosing(false)
      // Adds the new vote and takes away the old one. With 5 likes, 2 dislikes and an earlier
      // 'up', a 'down' gives 5 + 0 - 1 = 4 likes and 2 + 1 - 0 = 3 dislikes, and a 'none' gives 4
      // and 2.
      const countOf = (count: number, value: SkillVote) =>
        count + Number(vote === value) - Number(viewer.vote === value)
      list.patchItem(id, {
        likes: countOf(likes, 'up'),
        dislikes: countOf(dislikes, 'down'),
        viewer: { ...viewer, vote },
      })
      try {
        const answer = await communitySkills.vote(id, vote, why)
        // The answer can say that the skill is now delisted. The row then leaves the list, so
        // there are no counts left to patch.
        if (answer.status === 'downvoted') {
          list.removeItem(id)
          notify.info(t('agentCards.skillCommunity.voteDelisted'), { priority: 'important' })
        } else {
          const counted = { likes: answer.likes, dislikes: answer.dislikes }
          // `viewer` still holds the state from before the vote, hence the vote is set from the
          // answer.
          list.patchItem(id, { ...counted, viewer: { ...viewer, vote: answer.vote } })
        }
      } catch (error) {
        // These were captured before the prediction was patched in, so they bring back the former
        // counts and vote without any arithmetic.
        list.patchItem(id, { likes, dislikes, viewer })
        notify.error(messageOf(error))
      }
    })

  return (
    <>
      <IconButton
        size="sm"
        icon={<Icon icon={ThumbsUp} size="sm" />}
        aria-label={t('agentCards.skillCommunity.like')}
        aria-pressed={viewer.vote === 'up'}
        title={hint}
        disabled={isDisabled}
        onClick={() => send(viewer.vote === 'up' ? 'none' : 'up')}
      />
      <IconButton
        ref={downRef}
        size="sm"
        icon={<Icon icon={ThumbsDown} size="sm" />}
        aria-label={t('agentCards.skillCommunity.dislike')}
        aria-pressed={viewer.vote === 'down'}
        title={hint}
        disabled={isDisabled}
        onClick={() => (viewer.vote === 'down' ? send('none') : setChoosing(!isChoosing))}
      />
      {isChoosing && (
        <DropdownPortal
          anchorRef={downRef}
          isOpen
          onClose={() => setChoosing(false)}
          role="dialog"
          autoFocus
          className="ks-popover skill-hub__reasons"
          placement="bottom-end"
          ariaLabel={t('agentCards.skillCommunity.voteReasonTitle')}
        >
          <h4>{t('agentCards.skillCommunity.voteReasonTitle')}</h4>
          <ReasonChooser
            label={t('agentCards.skillCommunity.voteReasonTitle')}
            reasons={DISLIKE_REASONS}
            chosen={reason}
            onChoose={setReason}
          />
          <Button size="sm" disabled={!reason} onClick={() => send('down', reason)}>
            {t('agentCards.skillCommunity.voteSubmit')}
          </Button>
        </DropdownPortal>
      )}
    </>
  )
}
