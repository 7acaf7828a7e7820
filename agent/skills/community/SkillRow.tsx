/*
 * Renders one skill of the community with its rank, badges, facts and actions, and its full text
 * once expanded. The parent owns which row is expanded and what saving and using do, while the row
 * itself only remembers whether its report dialog is open. A delisted skill loses its vote, save
 * and use buttons but can still be expanded. Votes and reports are written back through `list`,
 * and the row then renders from the patched skill.
 */
import { useState } from 'react'
import { useSkillsStore } from '#agent/skills/SkillsStore.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { letKeysScroll } from '#app/kit/focus/letKeysScroll.ts'
import type { CommunitySkill } from '#packages/core/wire/communitySkills.ts'
import { RankMedal } from './RankMedal.tsx'
import { ReportSkillDialog } from './ReportSkillDialog.tsx'
import { blurbOf, countsOf, delistedFactsOf, stepsBadgeOf } from './skillFacts.ts'
import type { SkillList } from './useSkillList.ts'
import { VoteControl } from './VoteControl.tsx'

/**
 * Ranks 1 to 3 get a medal, provided that the skill has at least one use, save or like. With none
 * of them even the first place shows a plain 1, and dislikes do not help.
 */
const MEDALS = 3

interface SkillRowProps {
  skill: CommunitySkill
  /**
   * Patches merge only the top level of a skill, so a change to one flag in `viewer` has to bring
   * the other flags along.
   */
  list: SkillList
  /** Its place in a ranking. */
  rank: number | undefined
  isExpanded: boolean
  onToggle: () => void
  onSave: () => void
  onUse: () => void
  /**
   * False disables only the use button. Saving and voting do not depend on it.
   */
  canUse: boolean
}

/** A skill of somebody in the community. A press on it shows its text. */
export function SkillRow({ skill, list, rank, isExpanded, onToggle, onSave, onUse, canUse }: SkillRowProps) {
  const { t } = useI18n()
  // The report dialog is rendered outside the expanded part, so collapsing the row does not close
  // it.
  const [isReporting, setReporting] = useState(false)
  // `text` also serves to recognise the user's copy below: a renamed copy still counts as saved,
  // one with an edited text does not.
  const { name, text, author, viewer } = skill
  // The service's own mark outlasts the copy, which the user may have deleted.
  const isSaved = useSkillsStore(({ skills }) => skills.some((own) => own.text === text))
  const isDelisted = skill.status === 'downvoted'
  // In a young community the first places may go to skills that nobody has tried.
  const isLiked = skill.uses + skill.saves + skill.likes > 0
  // `|| undefined` leaves the attribute off for a listed skill. A plain false would be written as
  // "false" and still match a selector that only asks whether the attribute is there.
  return (
    <li className="skill-row" data-delisted={isDelisted || undefined}>
      <div className="skill-row__line">
        {rank !== undefined &&
          (rank <= MEDALS && isLiked ? <RankMedal rank={rank} /> : <span className="skill-row__rank">{rank}</span>)}
        <button type="button" className="skill-row__texts" aria-expanded={isExpanded} onClick={onToggle}>
          <span className="skill-row__title">
            <b>{name}</b>
            {skill.official && <Badge tone="accent">{t('agentCards.skillCommunity.official')}</Badge>}
            <Badge>{stepsBadgeOf(skill)}</Badge>
            {isDelisted && <Badge tone="warning">{t('agentCards.skillCommunity.delisted')}</Badge>}
          </span>
          <span className="skill-row__blurb">{blurbOf(skill)}</span>
          <span>
            {author.name} · {isDelisted ? delistedFactsOf(skill) : countsOf(skill)}
          </span>
        </button>
        {!isDelisted && (
          <span className="skill-row__actions">
            {!viewer.isAuthor && <VoteControl skill={skill} list={list} />}
            <Button size="sm" variant="ghost" disabled={isSaved} onClick={onSave}>
              {t(`agentCards.skillCommunity.${isSaved ? 'saved' : 'save'}`)}
            </Button>
            <Button size="sm" disabled={!canUse} onClick={onUse}>
              {t('agentCards.skillCommunity.use')}
            </Button>
          </span>
        )}
      </div>
      {isExpanded && (
        <div className="skill-row__more">
          <pre ref={letKeysScroll} tabIndex={0} aria-label={t('agentCards.skillCommunity.textAria')}>
            {text}
          </pre>
          {viewer.isAuthor ? (
            <span>{t('agentCards.skillCommunity.ownNoVote')}</span>
          ) : (
            <>
              {!viewer.canVote && <span>{t('agentCards.skillCommunity.voteNeedsUse')}</span>}
              <Button size="sm" variant="ghost" disabled={viewer.reported} onClick={() => setReporting(true)}>
                {t(`agentCards.skillCommunity.${viewer.reported ? 'reported' : 'report'}`)}
              </Button>
            </>
          )}
        </div>
      )}
      {isReporting && (
        <ReportSkillDialog
          skill={skill}
          onClose={() => setReporting(false)}
          onReported={() => list.patchItem(skill.id, { viewer: { ...viewer, reported: true } })}
        />
      )}
    </li>
  )
}
