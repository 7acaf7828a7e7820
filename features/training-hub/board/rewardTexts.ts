/*
 * Puts reward plans into words: the conditions of a whole period, and the line for a single place
 * on the board.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import type { BoardEntry, BoardPeriod } from '#packages/core/wire/drillHub.ts'
import { pointsText } from '#features/training-hub/honors/honorTexts.ts'
import { periodTabText, SEPARATOR } from '#features/training-hub/hub/hubTexts.ts'
import type { RewardPlan } from '#features/training-hub/model/rewards.ts'

/** How many players a period still needs. */
function missingPlayers({ minParticipants, participants }: RewardPlan): number {
  // With 10 needed and 4 there, 6 are missing. More players than needed give 0, not a negative
  // number.
  return Math.max(0, minParticipants - participants)
}

/** What a period asks for before it pays. */
export function rewardConditionLines(plan: RewardPlan, period: BoardPeriod, t: Translate): string[] {
  const { qualified, minParticipants: min, participants: now, minDays } = plan
  const people = qualified
    ? t('drillHonorUi.reward.condParticipantsMet', { min, now })
    : t('drillHonorUi.reward.condParticipants', { min, count: missingPlayers(plan), now })
  return minDays > 0
    ? [people, t('drillHonorUi.reward.condDays', { board: periodTabText(period, t), count: minDays })]
    : [people]
}

/** What a place earns, or has earned once its period has closed. Empty for one that earns nothing. */
export function rewardEntryText({ rank, reward, days }: BoardEntry, plan: RewardPlan | null, t: Translate): string {
  // A reward on the entry outranks the plan. With any status but 'granted' the text stays empty
  // and does not fall back to the planned prize.
  if (reward) {
    return reward.status === 'granted'
      ? t('drillHonorUi.reward.entryGranted', { reward: pointsText(reward.points, t) })
      : ''
  }
  const prize = plan?.enabled && plan.items.find((item) => item.rank === rank)
  if (!plan || !prize) return ''
  const planned = t('drillHonorUi.reward.entryPlan', { reward: pointsText(prize.points, t) })
  // Only one obstacle is named, and missing players go before missing days.
  if (!plan.qualified) {
    return planned + SEPARATOR + t('drillHonorUi.reward.entryNeedPeople', { count: missingPlayers(plan) })
  }
  // An entry without days counts as 0, so a plan with minDays of 3 names the condition, while one
  // of 0 never does. The text gives the full number required, not the rest.
  const lacksDays = plan.minDays > (days ?? 0)
  return lacksDays ? planned + SEPARATOR + t('drillHonorUi.reward.entryNeedDays', { count: plan.minDays }) : planned
}
