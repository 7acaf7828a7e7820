/*
 * Compares the owner's wish with the presence of a shared id and then creates, updates, withdraws
 * or does nothing. A failed request does not reject: it comes back as a result that names the
 * step, and the hub store hears of it too.
 */
import type { SkillDraft } from '#agent/skills/SkillsStore.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import { SKILL_LIMITS } from '#packages/core/wire/communitySkills.ts'
import { communitySkills, isSkillGone } from './communitySkills.ts'
import { noteHubFailure } from './SkillHub.ts'

type ShareChange =
  | { result: 'shared'; sharedId: string }
  | { result: 'withdrawn' | 'unchanged' }
  /** `gone`: the shared copy is no longer there. */
  | { result: 'failed'; step: 'share' | 'withdraw'; error: string; gone: boolean }

interface SharingWish {
  share: boolean
  summary: string
  /** The user has written the summary, so an empty one is meant. */
  summaryTouched: boolean
}

/** Brings the shared copy of a skill to what its owner wishes. */
export async function shareSkillChange(
  { name, text, sharedId }: SkillDraft,
  { share, summary, summaryTouched }: SharingWish,
): Promise<ShareChange> {
  if (!share && !sharedId) return { result: 'unchanged' }
  const short = cutSummary(summary)
  try {
    if (!share) {
      await communitySkills.withdraw(sharedId!)
      return { result: 'withdrawn' }
    }
    // An update sends an untouched summary as undefined, which keeps the service's own, and a
    // touched empty one as '', which clears it. A new skill has nothing to keep, so empty simply
    // means absent.
    const shared = sharedId
      ? await communitySkills.update(sharedId, { name, text, summary: summaryTouched ? short : undefined })
      : await communitySkills.create({ name, text, summary: short || undefined })
    return { result: 'shared', sharedId: shared.id || sharedId! }
  } catch (error) {
    noteHubFailure(error)
    const gone = !!sharedId && isSkillGone(error)
    // The copy is gone, which is what withdrawing was for. When sharing, the same error stays a
    // failure, with `gone` set.
    if (gone && !share) return { result: 'withdrawn' }
    return { result: 'failed', step: share ? 'share' : 'withdraw', error: messageOf(error), gone }
  }
}

/**
 * Trims first, so that spaces at the start do not use up the limit.
 */
export function cutSummary(summary: string): string {
  return cutText(summary.trim(), SKILL_LIMITS.summary)
}
