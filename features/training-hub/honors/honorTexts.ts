/*
 * Puts honours, league seasons and rewards into words through the translate function that the
 * caller passes in. Translation keys are built from the honour's key or a period, while the
 * honour's rule decides which facts apply: a rank, a level or a count. Nothing is stored here, and
 * an empty string or an empty list means that there is nothing to say.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import type { HonorKey } from '#packages/core/training/honors.ts'
import {
  LEAGUE_TIERS,
  type DrillReward,
  type HonorBadgeRecord,
  type HonorPeriod,
  type HonorRecord,
  type LeagueTier,
} from '#packages/core/wire/drillHub.ts'
import { isHonorObtained, ruleOf } from '#features/training-hub/model/honors.ts'
import { normalizeLeagueTier, parseSeasonKey } from '#features/training-hub/model/leagues.ts'
import { formatPeriodLabel, parsePeriodKey } from '#features/training-hub/model/periods.ts'

const SEPARATOR = ' · '
const HONOR = 'drillHonorUi'

export function honorName(key: HonorKey, t: Translate): string {
  return t(`${HONOR}.name.${key}`)
}

export function honorDescription(key: HonorKey, t: Translate): string {
  return t(`${HONOR}.desc.${key}`)
}

/** With the level of a streak or a milestone: "7-day streak". */
export function honorTooltipTitle(badge: HonorBadgeRecord, t: Translate): string {
  // An empty level text falls back to the plain name, so honours without levels and those before
  // their first level still have a title.
  return levelText(badge.key, badge.tier, t) || honorName(badge.key, t)
}

export function honorAriaLabel(badge: HonorBadgeRecord, t: Translate): string {
  const title = honorTooltipTitle(badge, t)
  // An honour not yet obtained is read out as pending, which its title alone would not tell.
  return isHonorObtained(badge) ? title : t(`${HONOR}.status.pending`, { name: title })
}

/** "7-day streak" for the second level. Empty for an honour without levels, or before the first. */
function levelText(key: HonorKey, tier: number | null, t: Translate): string {
  // Levels count from 1 and the list from 0: tier 2 of the practice streak reads levels[1], which
  // gives 7 days. Tier null or 0, and a tier beyond the list, end in an empty text.
  const reached = tier && ruleOf(key).levels?.[tier - 1]
  return reached ? t(`${HONOR}.level.${key}`, { n: reached }) : ''
}

/** A value of a streak or a milestone, in what it counts. */
function valueText(key: HonorKey, count: number, t: Translate): string {
  return t(`${HONOR}.unit.${key}`, { count })
}

export function leagueTierLabel(tier: LeagueTier | null, t: Translate): string {
  return tier ? t(`drillUi.league.tier.${tier}`) : ''
}

/** What stands beside the name of a badge. */
export function formatHonorMark(
  { key, count, leagueTier, tier, streakCurrent }: HonorBadgeRecord,
  t: Translate,
): string {
  // A league shows its tier, and a champion or skill honour its count from the second time on,
  // such as ×3. A streak shows its days only until the first level is reached, because the title
  // names the level after that. Other kinds get an empty text.
  const { kind } = ruleOf(key)
  if (kind === 'league') return leagueTierLabel(normalizeLeagueTier(leagueTier), t)
  if (kind === 'champion' || kind === 'skill') return count > 1 ? `×${count}` : ''
  const isRunning = kind === 'streak' && tier === null && streakCurrent > 0
  return isRunning ? t(`${HONOR}.status.pendingStreak`, { value: valueText(key, streakCurrent, t) }) : ''
}

export function formatHonorPeriodLabel(
  key: HonorKey,
  { period, periodKey, rank, tier, count }: HonorPeriod,
  t: Translate,
  leagueTier?: LeagueTier | null,
): string {
  const text = (name: string, values: Record<string, string | number>) => t(`${HONOR}.period.${name}`, values)
  // A season is settled first, as its key has a form of its own. The period's tier is then a place
  // in LEAGUE_TIERS counted from 1: tier 2 reads index 1. Without a tier the index is -1, which
  // finds nothing, so the league tier passed in is shown instead. With no league tier at all, the
  // season stands alone.
  if (period === 'season') {
    const season = seasonText(periodKey, t)
    if (!leagueTier) return season
    // Each season has a league of its own, which counts from 1.
    return text('season', { season, tier: leagueTierLabel(LEAGUE_TIERS[(tier ?? 0) - 1] ?? leagueTier, t) })
  }
  const read = parsePeriodKey(period, periodKey)
  // A key that cannot be read is shown as it came, not dropped.
  const label = read ? formatPeriodLabel(read, t) : periodKey
  // The first detail that fits wins: a rank for ranked honours, then the level, then the number of
  // shots for one_shot. Without any of them the bare period is left.
  if (ruleOf(key).isRank && rank) return text('rank', { label, rank })
  const level = levelText(key, tier, t)
  if (level) return text('tier', { label, tier: level })
  return key === 'one_shot' && count ? text('shots', { label, count }) : label
}

function seasonText(key: string, t: Translate): string {
  const season = parseSeasonKey(key)
  // An unreadable season key is shown unchanged, as with the other periods.
  return season ? t(`${HONOR}.period.quarter`, { ...season }) : key
}

/** How often and when it was earned, or how far it is. */
export function honorStatusLines(honor: HonorBadgeRecord & Partial<HonorRecord>, t: Translate): string[] {
  // The fields of a full record are optional here, so a bare badge can be passed too and simply
  // yields fewer lines.
  const { key, count, tier, current, periods, leagueTier, streakCurrent, streakBest = 0, progress } = honor
  const { kind, isRank } = ruleOf(key)
  const text = (name: string, values?: Record<string, string | number>) => t(`${HONOR}.status.${name}`, values)
  // The list is taken to start with the newest period; it is not sorted here.
  const newest = periods?.[0]
  const last = newest
    ? [text('lastPeriod', { period: formatHonorPeriodLabel(key, newest, t, kind === 'league' ? leagueTier : null) })]
    : []
  switch (kind) {
    case 'league':
      return last
    case 'champion':
    case 'skill': {
      // Nothing was earned yet, so even the last period is left out.
      if (count <= 0) return []
      const facts = [text('obtained', { count })]
      // For ranked honours the tier holds the best rank, not a level: tier 2 becomes "Best #2".
      if (isRank && tier) facts.push(text('bestRank', { rank: tier }))
      if (current) facts.push(text('current'))
      return [facts.join(SEPARATOR), ...last]
    }
    case 'streak': {
      const value = (days: number) => ({ value: valueText(key, days, t) })
      // Before the first level only the running days are told, and a streak that has not begun
      // gives no line.
      if (tier === null) return streakCurrent > 0 ? [text('pendingStreak', value(streakCurrent))] : []
      const facts = streakCurrent > 0 ? [text('streakNow', value(streakCurrent))] : []
      // The best is told only if it differs from the current run: 7 now and 9 best gives both, 7
      // and 7 gives one.
      if (streakBest > 0 && streakBest !== streakCurrent) facts.push(text('streakBest', value(streakBest)))
      return facts.length > 0 ? [facts.join(SEPARATOR)] : []
    }
    case 'milestone': {
      // Progress has the exact total. The count stands in for it when a record comes without
      // progress.
      const total = progress?.value ?? count
      const lines = total > 0 ? [text('total', { value: valueText(key, total, t) })] : []
      if (!progress) return lines
      const { next, value } = progress
      // Both conditions are needed: no next level, and a tier equal to the number of levels. A
      // missing next level alone does not prove that the top was reached.
      const isTop = next === null && tier === ruleOf(key).levels?.length
      if (isTop) lines.push(text('maxed'))
      // The distance is told only when it is above zero: 50 - 37 = 13 questions.
      if (next !== null && next > value) lines.push(text('toNext', { value: valueText(key, next - value, t) }))
      return lines
    }
  }
}

/** "30-day streak, 12 of 30" */
export function honorProgressText({ key, progress }: HonorRecord, t: Translate): string {
  // Without progress, or with no next level, there is no target to name and the plain name is
  // returned.
  const { value = 0, next } = progress ?? {}
  if (!next) return honorName(key, t)
  return t(`${HONOR}.wall.progress`, { name: t(`${HONOR}.level.${key}`, { n: next }), value, next })
}

export function formatRewardNotice({ period, rank, points }: DrillReward, t: Translate): string {
  // The period picks the sentence, so each period a reward can have needs a translation of its
  // own.
  return t(`${HONOR}.reward.notice.${period}`, { rank, points: pointsText(points, t) })
}

export function pointsText(points: number, t: Translate): string {
  return t(`${HONOR}.reward.points`, { count: points })
}

/** One line for all that is new. */
export function summarizeHonorNotice(
  honors: readonly HonorBadgeRecord[],
  rewards: readonly DrillReward[],
  t: Translate,
): string {
  const [honor, reward] = [honors[0], rewards[0]]
  // Two things or more are only counted: one honour and one reward make 2. Past this point there
  // is at most one of either, so looking at the first entries is enough.
  if (honors.length + rewards.length > 1) {
    return t(`${HONOR}.notice.several`, { count: honors.length + rewards.length })
  }
  if (honor) return t(`${HONOR}.notice.honor`, { name: honorTooltipTitle(honor, t) })
  // With neither, the text is empty, which the toast's text relies on to tell that only league
  // results are left.
  return reward ? formatRewardNotice(reward, t) : ''
}
