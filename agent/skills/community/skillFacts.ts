/*
 * Turns the fields of a community skill into the short translated texts that the rows show. These
 * are plain functions without hooks, so they can be called in the middle of rendering.
 */
import { t } from '#app/i18n/i18n.ts'
import { isInSteps, splitSteps } from '#agent/skills/skillTexts.ts'
import type { CommunitySkill } from '#packages/core/wire/communitySkills.ts'

/** What a skill is about, in one line. */
export function blurbOf({ summary, text }: CommunitySkill): string {
  return summary || splitSteps(text).join(' · ')
}

export function stepsBadgeOf({ text }: CommunitySkill): string {
  if (!isInSteps(text)) return t('agentCards.skillCommunity.oneLine')
  return t('agentCards.skillCommunity.steps', { count: splitSteps(text).length })
}

export function countsOf(skill: CommunitySkill): string {
  // Each name is both a field of the skill and a translation key, and their order is the order on
  // screen.
  const counts = ['saves', 'uses', 'likes', 'dislikes'] as const
  return counts.map((name) => t(`agentCards.skillCommunity.${name}`, { count: skill[name] })).join(' · ')
}

export function delistedFactsOf({ dislikes, delistedReason }: CommunitySkill): string {
  // Without a reason this is falsy and is filtered out below, so no separator is left dangling.
  const reason = delistedReason && t(`agentCards.skillCommunity.reasons.${delistedReason}`)
  return [
    t('agentCards.skillCommunity.dislikes', { count: dislikes }),
    reason && t('agentCards.skillCommunity.delistedReason', { reason }),
  ]
    .filter(Boolean)
    .join(' · ')
}
